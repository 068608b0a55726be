import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { plainText, readEnglishJson } from './cards.ts'
import { foldPlural, normalizedSpelling } from './names.ts'
import { itemKey } from './tables.ts'

/**
 * Returns which model can carry each limited item of a unit. Only cards say so, not the catalogues: "1 Bloodletter can
 * be equipped with 1 daemonic icon."
 */
export type ItemCarriers = (unit: string) => ReadonlyMap<string, string>

const ONE_HAS =
  /^(?:For every \d+ models in this unit, )?(?:1|One) (.+?)(?: (?:that is )?not equipped with .+?)? can be equipped with (?:1|an?) ([^.,;:(]+)/

export function itemCarriersIn(sentences: string[]): Map<string, string> {
  const carriers = new Map<string, string>()
  for (const sentence of sentences) {
    const [, model = '', item = ''] = ONE_HAS.exec(normalizedSpelling(plainText(sentence))) ?? []
    if (item && !/\bmodel\b/.test(model)) carriers.set(itemKey(item), model)
  }
  return carriers
}

/**
 * Reads from the 11th edition's cards which models can carry which items. The result is also used for the 10th edition,
 * whose cards agree.
 */
export function readItemCarriers(dir: string): ItemCarriers {
  const units = new Map<string, ReadonlyMap<string, string>>()
  for (const file of existsSync(dir) ? readdirSync(dir) : []) {
    if (!file.endsWith('.json')) continue
    const { datasheets = [] } = readEnglishJson(join(dir, file)) as {
      datasheets?: { name: string; wargear: string[] }[]
    }
    for (const { name, wargear } of datasheets) units.set(foldPlural(name), itemCarriersIn(wargear))
  }
  return (unit) => units.get(foldPlural(unit)) ?? new Map()
}
