/** Whether animations run outside the app's JavaScript thread. */
export const nativeDriver = true
