/** Whether a time is less than `span` ago. A time in the future, left by a clock that was set back, doesn't count. */
export const isRecent = (time: number, span: number, now = Date.now()): boolean =>
  now >= time && now - time < span
