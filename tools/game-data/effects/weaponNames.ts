import type { Datasheet } from '@/w40k/data/records'

/** A weapon's name as texts use it: in lower case, singular and without its firing mode. */
const wordOf = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/^➤ ?/, '')
    .split(/ [-–] /)[0]!
    .replace(/^the /, '')
    .replace(/ \(.*\)$/, '')
    .trim()
    .replace(/([^s])s$/, '$1')

export const weaponNamesInTexts = (units: readonly Pick<Datasheet, 'weapons'>[]): string[] => [
  ...new Set(
    units.flatMap(({ weapons }) => weapons.map(({ name }) => wordOf(name))).filter((name) => name.length > 2),
  ),
]
