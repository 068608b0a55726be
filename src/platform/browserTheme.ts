/** Only a browser has a theme colour of its own. */
export function setBrowserTheme(_color: string, _dark: boolean): void {}
