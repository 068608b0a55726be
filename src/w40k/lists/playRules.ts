import { entryForEdition } from '@/w40k/data/editionIds'
import type { EditionId } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { ELEVENTH_RULES } from './editions/eleventh'
import type { BattleSize, DetachmentPicking, PlayRules } from './editions/records'
import { TENTH_RULES } from './editions/tenth'
import { KOTC, KOTC_TYPE, kotcRules } from './formats/kotc'
import { PATROL, patrolRules } from './formats/patrolLists'
import { PATROL_TYPE } from './formats/patrols'
import type { Roster } from './records'

const EDITIONS: Readonly<Record<EditionId, PlayRules>> = { '11e': ELEVENTH_RULES, '10e': TENTH_RULES }

/** The rules of an edition, without the changes for a format such as Combat Patrol. */
export const editionRules = (edition: EditionId): PlayRules => entryForEdition(EDITIONS, edition)

/** Each small format belongs to one edition, whose rules it changes. */
const FORMATS: ReadonlyMap<Roster['gameType'], PlayRules> = new Map([
  [KOTC_TYPE, kotcRules(editionRules(KOTC.edition))],
  [PATROL_TYPE, patrolRules(editionRules(PATROL.edition))],
])

/** The rules by which a list is played: those of its edition, as changed by its format. */
export function playRulesOf(list: Pick<Roster, 'edition' | 'gameType'>): PlayRules {
  const edition = rosterEdition(list)
  const format = FORMATS.get(list.gameType)
  return format?.edition === edition ? format : editionRules(edition)
}

export const detachmentPicking = (list: Pick<Roster, 'edition' | 'gameType'>): DetachmentPicking =>
  playRulesOf(list).detachments

/** The smallest battle size that covers the points limit, or else the largest. */
export const battleSizeIn = ({ sizes }: PlayRules, pointsLimit: number | undefined): BattleSize =>
  (sizes.find((size) => size.max >= (pointsLimit ?? Number.NaN)) ?? sizes.at(-1)) as BattleSize
