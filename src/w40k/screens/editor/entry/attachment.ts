import { tg, tgRule } from '@/i18n/content'
import { translatedGear } from '@/i18n/gearNames'
import { tr, trn } from '@/i18n/tr'
import type { AttachOption, AttachRefusal } from '@/ui/AttachPicker'
import { memoByUnit, memoByUnitAlone } from '@/w40k/lists/memoByUnit'
import { playRulesOf } from '@/w40k/lists/playRules'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { attachAdviceForUnit } from '@/w40k/lists/rules/attachment/attachAdvice'
import {
  type AttachRole,
  attachedGroups,
  attachersOf,
  attachRoleOf,
  bodyguardOf,
  canAttachUnit,
  enhancementsHeldBy,
  isSupportUnit,
  loadoutPreview,
} from '@/w40k/lists/rules/attachment/attachment'
import {
  candidateBodyguards,
  eligibleBodyguards,
  seatingLegal,
} from '@/w40k/lists/rules/attachment/attachTargets'

/** What a unit is attached to, which units it could join, and why it can't join the others. */
export interface UnitAttachmentInfo {
  attacher: boolean
  support: boolean
  attachedBg?: RosterUnit
  bgOptions: AttachOption[]
  /** Names of the suitable squads, if this unit can join none of them now. */
  bgFullNames: string[]
  bgFullWhy?: string
  /** Suitable squads that this unit can't join now, with the reasons. Empty if it can't join any squad. */
  bgRefused: AttachRefusal[]
  bgAdvice?: string
  attachRole: AttachRole
  unattachedSupport: boolean
  attachedHere: RosterUnit[]
}

export const attachmentOf = memoByUnit((roster, unit): UnitAttachmentInfo => {
  const attachedBg = bodyguardOf(roster, unit)
  // Include a wrongly attached unit, so that the player can still detach it.
  const attacher = Boolean(attachedBg) || canAttachUnit(roster, unit)
  const support = isSupportUnit(roster, unit)
  return {
    attacher,
    support,
    ...(attachedBg && { attachedBg }),
    ...(attacher ? choicesOf(roster, unit) : NO_CHOICES),
    attachRole: attachRoleOf(roster, unit),
    unattachedSupport: support && !attachedBg,
    attachedHere: attachersOf(roster, unit.uid),
  }
})

type Choices = Pick<UnitAttachmentInfo, 'bgOptions' | 'bgFullNames' | 'bgFullWhy' | 'bgRefused' | 'bgAdvice'>

const NO_CHOICES: Choices = { bgOptions: [], bgFullNames: [], bgRefused: [] }

function choicesOf(roster: Roster, unit: RosterUnit): Choices {
  const candidates = candidateBodyguards(roster, unit)
  const eligible = eligibleBodyguards(roster, unit)
  const [first] = candidates
  if (eligible.length) {
    return {
      ...NO_CHOICES,
      bgOptions: eligible.map((target) => optionOf(roster, unit, target)),
      bgRefused: candidates
        .filter((target) => !eligible.includes(target))
        .map((target) => ({
          uid: target.uid,
          name: target.name,
          why: whyFull(roster, unit, target) ?? fullText(target.name),
        })),
    }
  }
  if (!first) return { ...NO_CHOICES, bgAdvice: attachAdviceForUnit(roster, unit) }
  return {
    ...NO_CHOICES,
    bgFullNames: [...new Set(candidates.map(({ name }) => name))],
    bgFullWhy: whyFull(roster, unit, first),
  }
}

/**
 * The option to join a squad. Squads of the same kind are told apart by their nicknames and the units attached to them.
 */
function optionOf(roster: Roster, unit: RosterUnit, target: RosterUnit): AttachOption {
  const { uid, name, nickname } = target
  const others = attachersOf(roster, uid).filter((other) => other.uid !== unit.uid)
  const company = attachedGroups(roster, others).map(
    ({ label, units }) => `${label} ${units.map((other) => tg(other.name)).join(', ')}`,
  )
  const { weapons, upgrade } = loadoutPreview(roster, target)
  return { uid, name, upgrade, weapons: [...(nickname ? [nickname] : []), ...company, ...weapons] }
}

const fullText = (name: string) =>
  trn(
    1,
    '{join} already has as many units attached as it can take.',
    '{join} already have as many units attached as they can take.',
    { join: tg(name) },
  )

/** Why the unit can't be attached to `target` now. */
function whyFull(roster: Roster, unit: RosterUnit, target: RosterUnit): string | undefined {
  const others = attachersOf(roster, target.uid).filter((other) => other.uid !== unit.uid)
  if (seatingLegal(roster, target, [...others, unit])) {
    const held = enhancementsHeldBy([target, ...others, unit])
    if (held.length < 2) return undefined
    const list = held.map((item) =>
      tr('{enhancement} on {unit}', { enhancement: tgRule(item.name), unit: tg(item.unit) }),
    )
    return tr(
      '{name} would then hold more than one Enhancement ({list}). An attached unit can hold only one, so take one off and this unit can join.',
      { name: tg(target.name), list: list.join(', ') },
    )
  }
  if (!others.length) return undefined
  const name = tg(target.name)
  const holds = listed(others.map((other) => seatText(attachRoleOf(roster, other), tg(other.name))))
  if (!playRulesOf(roster).supports)
    return tr('{name} already holds {holds}. Another Leader can join only if its own rules say so.', {
      name,
      holds,
    })
  return attachRoleOf(roster, unit) === 'Support'
    ? tr(
        '{name} already holds {holds}. A unit takes one Leader and one Support, and this one is a Support.',
        { name, holds },
      )
    : tr('{name} already holds {holds}. A unit takes one Leader and one Support, and this one is a Leader.', {
        name,
        holds,
      })
}

function seatText(role: AttachRole, name: string): string {
  if (role === 'Support') return tr('a Support ({name})', { name })
  return role === 'Joined' ? tr('a joined unit ({name})', { name }) : tr('a Leader ({name})', { name })
}

function listed(texts: readonly string[]): string {
  const last = texts.at(-1) ?? ''
  return texts.length > 1 ? tr('{list} and {last}', { list: texts.slice(0, -1).join(', '), last }) : last
}

/** Name of a unit, with the gear that tells it from others of the same name. */
export const unitLabel = memoByUnitAlone((roster, unit): string => {
  const cards = [unit.enhancementName, unit.upgradeName].flatMap((name) => (name ? [tgRule(name)] : []))
  const shown = [...loadoutPreview(roster, unit).weapons.map(translatedGear), ...cards]
  return shown.length ? `${tg(unit.name)} (${shown.join(', ')})` : tg(unit.name)
})
