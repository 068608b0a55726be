/** Does nothing here: only browsers have a theme colour. */
export function setBrowserTheme(_color: string, _dark: boolean): void {}
