import { webHost } from '@/platform/webHost'

/** How much of an army list the player owns. */
export interface ListCoverage {
  /** Number of units in the list; `ownedUnits` counts those that the player owns completely. */
  units: number
  ownedUnits: number
  modelsMissing: number
  pointsMissing: number
  shopping: MissingModels[]
}

export interface MissingModels {
  name: string
  models: number
  /** "copies" if the datasheet is collected as whole units. */
  counting: 'models' | 'copies'
}

interface ShoppingList {
  rosterName: string
  factionName: string
  coverage: ListCoverage
}

const counted = ({ models, counting }: MissingModels): string =>
  `${models} ${counting === 'copies' ? 'unit' : 'model'}${models === 1 ? '' : 's'}`

/** The models still to buy for a list, as a text for the shop: always in English. */
export function shoppingListText({ rosterName, factionName, coverage }: ShoppingList): string {
  const title = `Still to buy for ${rosterName} (${factionName})`
  const { units, ownedUnits, modelsMissing, pointsMissing, shopping } = coverage
  if (!shopping.length) return `${title}\nNothing: every unit in this list is on the shelf.`
  return [
    title,
    ...shopping.map((missing) => `- ${missing.name}: ${counted(missing)}`),
    '',
    `${ownedUnits} of ${units} units owned · ${modelsMissing} to buy · ${pointsMissing} pts`,
    `Quorvel · ${webHost}`,
  ].join('\n')
}
