/** An iPhone or iPad. The latter says that it is a Mac, which has no touch screen. */
export const isApple = () =>
  /iphone|ipad|ipod/i.test(navigator.userAgent) ||
  (/macintosh/i.test(navigator.userAgent) && navigator.maxTouchPoints > 1)
