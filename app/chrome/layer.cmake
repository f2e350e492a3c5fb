target_compile_definitions(app_chrome PRIVATE "TR_VERSION=u\"${PROJECT_VERSION}\"")
