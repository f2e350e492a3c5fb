/*
 * Takes from the calling thread's effective set the two capabilities with which root passes over
 * file permissions; if the rights cannot be read, nothing changes.
 */
#include "file_rights.h"

#include <linux/capability.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace rireriredor::driver {

void ObeyFileRights() {
    __user_cap_header_struct header{_LINUX_CAPABILITY_VERSION_3, 0};
    __user_cap_data_struct rights[_LINUX_CAPABILITY_U32S_3];
    if (syscall(SYS_capget, &header, rights)) return;
    rights[0].effective &= ~(1u << CAP_DAC_OVERRIDE | 1u << CAP_DAC_READ_SEARCH);
    syscall(SYS_capset, &header, rights);
}

}  // namespace rireriredor::driver
