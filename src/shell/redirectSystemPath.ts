const SLUG = '[a-z0-9]+(?:-[a-z0-9]+)*'
const DATASHEET_LINK = new RegExp(
  `^(?:[a-z][a-z0-9+.-]*://[^/?#]*)?/d/(${SLUG})/(${SLUG})/?(?:[?#].*)?$`,
  'i',
)

/** Turns the short link of a datasheet into the unit's route; every other path stays as it is. */
export function redirectSystemPath({ path }: { path: string; initial?: boolean }): string {
  const link = DATASHEET_LINK.exec(path)
  if (!link) return path
  const [, faction = '', unit = ''] = link
  return `/unit/${unit.toLowerCase()}?faction=${faction.toLowerCase()}`
}
