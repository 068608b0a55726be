/** Whether a time is less than `span` ago. One in the future, left by a clock that was set back, isn't. */
export const isWithin = (time: number, span: number, now = Date.now()): boolean =>
  now >= time && now - time < span
