/** Whether animations run beside the app's own thread. */
export const nativeDriver = true
