/** Whether this is an iPhone or iPad. An iPad claims to be a Mac, but has a touch screen. */
export const isApple = () =>
  /iphone|ipad|ipod/i.test(navigator.userAgent) ||
  (/macintosh/i.test(navigator.userAgent) && navigator.maxTouchPoints > 1)
