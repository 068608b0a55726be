/*
 * Builds one large Space Marines list and times the list rules on it: validation, removal of a
 * unit and the limits on adding datasheets. The list is put together once through the same
 * transactions that the timed work uses. Each timed run then gets its own roster, edited in one
 * nickname, so no run sees a roster object that an earlier one had. Results are printed as an
 * average per run.
 */
import { getFactionData } from '@/w40k/data/registry'
import { editionAndFactionOf, unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import type { Roster } from '@/w40k/lists/records'
import { addLimitFor, stillFits } from '@/w40k/lists/rules/addLimits'
import { alliedUnitSources } from '@/w40k/lists/rules/allies/listAllies'
import { eligibleBodyguards } from '@/w40k/lists/rules/attachment/attachTargets'
import { validateRoster } from '@/w40k/lists/rules/validate'
import { addUnitTx, removeUnitTx, setUnitAttachmentTx, updateUnitTx } from '@/w40k/lists/transactions'

declare const print: (text: string) => void

const faction = getFactionData('11e', 'space-marines')!
const detachment = faction.detachments![0]!
const empty: Roster = {
  id: 'l',
  name: 'L',
  factionId: faction.id,
  factionName: faction.name,
  detachmentNames: [detachment.name],
  dpLimit: 3,
  pointsLimit: 3000,
  units: [],
  createdAt: '',
  updatedAt: '',
}

/** A list of 30 units. Every third is a character, attached to another unit if possible. */
function largeList(): Roster {
  let list = empty
  const current = faction.units.filter((sheet) => !sheet.legends)
  const characters = current.filter((sheet) => sheet.role === 'Character')
  const others = current.filter((sheet) => sheet.role !== 'Character' && sheet.role !== 'Epic Hero')
  for (let at = 0; at < 30; at++) {
    // Positions 2, 5, 8 and so on take characters, starting over when these run out. The others
    // are indexed directly, up to position 28, so the faction needs at least 29 such datasheets.
    const sheet = at % 3 === 2 ? characters[at % characters.length]! : others[at]!
    list = addUnitTx(list, unitAsAdded(sheet, undefined, editionAndFactionOf(list)), `u${at}`)
  }
  // The loop walks the units as they were before any attachment, while each question about
  // bodyguards goes to the newest list and so takes earlier attachments into account.
  for (const unit of list.units) {
    const [bodyguard] = eligibleBodyguards(list, unit)
    if (bodyguard) list = setUnitAttachmentTx(list, unit.uid, bodyguard.uid)
  }
  // Needs at least one successful attachment above; without one there is no bearer and this
  // throws.
  const bearer = list.units.find((unit) => unit.attachedToUid)!.uid
  return updateUnitTx(list, bearer, { enhancementName: detachment.enhancements![0]!.name, warlord: true })
}

const list = largeList()
let edits = 0
/** The list after one more edit to one unit. The other units are the same objects as before. */
const edited = () => updateUnitTx(list, 'u0', { nickname: `${edits++}` })

function measure(title: string, work: (roster: Roster) => unknown, runs = 50): void {
  // All edits are made before the clock starts, so their cost stays out of the result. A total of
  // 120 ms over 50 runs prints as 2.40 ms.
  const rosters = Array.from({ length: runs }, edited)
  const before = Date.now()
  for (const roster of rosters) work(roster)
  print(`${title}: ${((Date.now() - before) / runs).toFixed(2)} ms`)
}

const attached = list.units.filter((unit) => unit.attachedToUid).length
print(`${list.units.length} units, ${attached} attached, ${validateRoster(list).length} findings`)
measure('validation after an edit', validateRoster)
measure('taking a unit out', (roster) => removeUnitTx(roster, 'u4'))

/**
 * The undefined entry stands for the list's own faction: the lookup below falls back to its id,
 * while the rules receive undefined.
 */
const sources = [{ factionId: undefined }, ...alliedUnitSources(faction.id, list.detachmentNames, '11e')]
const offered = sources.flatMap(({ factionId }) =>
  getFactionData('11e', factionId ?? faction.id)!.units.map((sheet) => ({ sheet, factionId })),
)
measure(
  `add limits of ${offered.length} datasheets`,
  (roster) => offered.map(({ sheet, factionId }) => addLimitFor(roster, sheet, factionId)),
  10,
)
measure(
  'whether each still fits',
  (roster) => {
    // Prepared once per roster and then asked for each datasheet, unlike addLimitFor above, which
    // gets the roster anew for every one.
    const fits = stillFits(roster)
    return offered.map(({ sheet, factionId }) => fits(sheet, factionId))
  },
  10,
)
