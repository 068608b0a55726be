/** The home of the game section that a path lies in; the 40k pages share none. */
export const sectionHome = (path: string | undefined): string | undefined =>
  /^\/(hh3|necromunda|killteam)(?=\/|$)/.exec(path ?? '')?.[0]
