/*
 * Builds the extra rows for saves that a unit gets from its wargear or from other units, and
 * leaves out those that add nothing to its own. The two wargear functions return one row or
 * undefined, and look at how many models carry the item, because a save for the bearer counts for
 * the unit only if all models have it. `betterSaveRows` takes saves that are already parsed and
 * compares them with the unit's own rows. Lower rolls are better throughout.
 */
import { saveRollOf } from './modelSaves'
import {
  type AbilityText,
  BEARER_SAVE,
  fnpFromRows,
  type GivenSave,
  invulnFromRows,
  type WargearSaveRow,
} from './saves'

const INVULN_TEXT = /\d\+\s+invulnerable save/i
const WHILE_LEADING = /\bwhile (?:this model|the equipped model|the bearer) (?:leads|is leading)\b/i
const TO_UNIT =
  /\b(?:models|every model) in (?:the |this |that )?(?:bearer|equipped model)['’]?s unit\b|^this unit has\b/i
const TO_BEARER = /\b(?:the bearer|the equipped model|this model) has\b/i

export type WargearBearerCount = (name: string) => number

const wargearRow = (description: string): WargearSaveRow => ({
  name: 'Invulnerable Save',
  description,
  kind: 'Wargear',
})

export function wargearInvulnRow(
  battlegear: readonly { name: string; count: number; text: string }[],
  innate: readonly AbilityText[],
  size: number,
  bearers: WargearBearerCount,
): WargearSaveRow | undefined {
  if (!battlegear.length) return undefined
  // Gear must beat this roll strictly: a 5+ from a banner adds nothing to an innate 5+, but does
  // to a 6+.
  const own = saveRollOf(invulnFromRows(innate))
  // The first item that qualifies is taken, in the order of the list, even if a later one has a
  // better save.
  const giver = battlegear.find(
    ({ name, text }) =>
      saveRollOf(INVULN_TEXT.exec(text)?.[0]) < own &&
      !WHILE_LEADING.test(text) &&
      (TO_UNIT.test(text) || (TO_BEARER.test(text) && (size === 1 || bearers(name) >= size))),
  )
  return giver && wargearRow(giver.text)
}

export function bearerInvulnRow(
  innate: readonly AbilityText[],
  bearers: WargearBearerCount,
  size: number,
): WargearSaveRow | undefined {
  // At size 0 the test `bearers(name) >= size` would hold for an item that nobody carries.
  if (size < 1 || invulnFromRows(innate)) return undefined
  const row = innate.find(
    ({ name, description }) => BEARER_SAVE.test(description.trim()) && bearers(name) >= size,
  )
  return row && wargearRow(row.description.trim())
}

interface GivenRow {
  name: string
  description: string
  kind: 'Leader' | 'Active'
}

/** The best roll among the saves that apply in all cases. The others end with "*". */
const alwaysRoll = (
  rows: readonly AbilityText[],
  saveOf: (rows: readonly AbilityText[]) => string | undefined,
) => saveRollOf(saveOf(rows.filter((row) => !saveOf([row])?.endsWith('*'))))

/**
 * On equal values the save without a limit sorts first, so it is the one that `find` meets.
 */
const bestFirst = (a: GivenSave, b: GivenSave) =>
  a.value - b.value || Number(Boolean(a.qualified)) - Number(Boolean(b.qualified))

/** A row for each save that is better than the unit's own. */
export function betterSaveRows(
  saves: readonly GivenSave[],
  rows: readonly AbilityText[],
  kind: GivenRow['kind'],
): GivenRow[] {
  if (!saves.length) return []
  // Sorts a copy, because the caller's array is read-only.
  const sorted = [...saves].sort(bestFirst)
  const result: GivenRow[] = []
  const add = (title: string, { value, qualified, text }: GivenSave) => {
    const name = `${title} ${value}+`
    // The name holds only the roll, so a second save with the same title and value is dropped,
    // whatever its text says.
    if (result.some((row) => row.name === name)) return
    result.push({ name, description: qualified ? text : '', kind })
  }
  const invuln = sorted.find(({ save }) => save === 'invuln')
  if (invuln && invuln.value < alwaysRoll(rows, invulnFromRows)) add('Invulnerable Save', invuln)

  const ownFnp = saveRollOf(fnpFromRows(rows))
  const plain = sorted.find(({ save, qualified }) => save === 'fnp' && !qualified)
  if (plain && plain.value < alwaysRoll(rows, fnpFromRows)) add('Feel No Pain', plain)
  // A limited save must beat both the unit's own roll, limited or not, and the unlimited one just
  // given. With an own 6+ and given saves of 5+, 4+ (psychic) and 5+ (mortal), the floor is 5: the
  // psychic 4+ gets a row and the mortal 5+ does not.
  const floor = Math.min(ownFnp, plain?.value ?? 7, 7)
  for (const save of sorted) {
    if (save.save === 'fnp' && save.qualified && save.value < floor) add('Feel No Pain', save)
  }
  return result
}
