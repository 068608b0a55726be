/** Only a browser has a theme colour of its own. */
export function setBrowserThemeColor(_color: string): void {}
