import { type AttackerSlots, addSlot, editSlot, insertEditedSlot, removeSlot } from '@/basics/attackerSlots'
import { distinctBy } from '@/basics/grouping'
import type { AttackerSlot, SideSetup, ThreatSituation, ThreatState } from '@/prefs/threatMemory'
import { enhancementCardKey } from '@/w40k/data/codex'
import type { Detachment } from '@/w40k/data/records'

// The player's setup of the simulator. An edit that doesn't apply returns the same object.

/** The choice of no Enhancement, even if the list gives one. */
export const NO_PICK = ''

export const blankSide = (): SideSetup => ({
  source: 'build',
  activeStrats: [],
  disabledWeapons: [],
  enabledWeapons: [],
  customFx: [],
  showLoadout: false,
})

export const blankThreatState = (): ThreatState => ({
  attacker: blankSide(),
  defender: blankSide(),
  phase: 'shooting',
  situation: {},
  others: [],
  attackerAt: 0,
})

/** The flags that belong to one attacker: all but the target's cover. */
function movementOf({ defenderInCover, ...own }: ThreatSituation): ThreatSituation {
  return own
}

const slotsOf = ({ attacker, situation, others, attackerAt }: ThreatState): AttackerSlots<AttackerSlot> =>
  insertEditedSlot(others, { ui: attacker, situation: movementOf(situation) }, attackerAt)

/** The index of the edited attacker among all attackers. */
export const editedAttackerIndex = (state: ThreatState): number => slotsOf(state).at

/** All attackers in their order, the edited one among them. */
export const attackerSlots = (state: ThreatState): readonly AttackerSlot[] => slotsOf(state).slots

/** The state after a change of its attackers. */
function changed(
  state: ThreatState,
  change: (now: AttackerSlots<AttackerSlot>) => AttackerSlots<AttackerSlot>,
): ThreatState {
  const now = slotsOf(state)
  const { slots, at } = change(now)
  const slot = slots[at]
  if (!slot || (slots === now.slots && at === now.at)) return state
  const { defenderInCover } = state.situation
  return {
    ...state,
    attacker: slot.ui,
    situation: { ...slot.situation, ...(defenderInCover !== undefined && { defenderInCover }) },
    others: slots.filter((_, index) => index !== at),
    attackerAt: at,
  }
}

export const editAttacker = (state: ThreatState, at: number): ThreatState =>
  changed(state, (now) => editSlot(now, at))

/** Adds an attacker whose unit is still to be chosen, with the list or faction of the attacker that is being edited. */
export function addAttacker(state: ThreatState): ThreatState {
  const { source, rosterId, factionId, detachmentNames } = state.attacker
  const ui = { ...blankSide(), source, rosterId, factionId, detachmentNames }
  return changed(state, (now) => addSlot(now, { ui, situation: movementOf(state.situation) }))
}

export const removeAttacker = (state: ThreatState, at: number): ThreatState =>
  changed(state, (now) => removeSlot(now, at))

export const soleAttacker = (state: ThreatState, attacker: SideSetup): ThreatState => ({
  ...state,
  attacker,
  others: [],
  attackerAt: 0,
})

interface SwitchableProfile {
  /**
   * Name of a weapon profile, such as "Plasma pistol - supercharge". `baseName`: the name of the weapon itself, of
   * which only one profile can be on.
   */
  name: string
  baseName: string
  enabled: boolean
}

/** Switches a weapon profile by hand. Switching one on switches the weapon's other profiles off. */
export function toggleWeaponProfile(
  { disabledWeapons, enabledWeapons }: Pick<SideSetup, 'disabledWeapons' | 'enabledWeapons'>,
  { name, baseName, enabled }: SwitchableProfile,
  profiles: readonly SwitchableProfile[],
): Pick<SideSetup, 'disabledWeapons' | 'enabledWeapons'> {
  const others = enabled
    ? []
    : profiles.filter((profile) => profile.baseName === baseName && profile.name !== name)
  const siblings = others.map((profile) => profile.name)
  const without = (names: readonly string[]) => names.filter((own) => own !== name && !siblings.includes(own))
  return enabled
    ? { disabledWeapons: [...without(disabledWeapons), name], enabledWeapons: without(enabledWeapons) }
    : {
        disabledWeapons: [...without(disabledWeapons), ...siblings],
        enabledWeapons: [...without(enabledWeapons), name],
      }
}

export interface EnhancementOption {
  key: string
  name: string
  /** The name of the detachment that offers this Enhancement or Upgrade. */
  from: string
  points?: number
  pointsTbd?: boolean
  /** Another option has the same name. */
  twin: boolean
}

/** The Enhancements and Upgrades of these detachments. A card that two of them share is offered once. */
export function enhancementOptions(detachments: readonly Detachment[]): EnhancementOption[] {
  const cards = detachments.flatMap(({ name: from, enhancements = [], upgrades = [] }) =>
    [...enhancements, ...upgrades].map((item) => ({ from, item })),
  )
  const options = distinctBy(cards, ({ item }) => enhancementCardKey(item))
  return options.map(({ from, item: { name, points, pointsTbd } }) => ({
    key: `${from}|${name}`,
    name,
    from,
    points,
    pointsTbd,
    twin: options.filter(({ item }) => item.name === name).length > 1,
  }))
}

export function enhancementOptionKey(
  options: readonly EnhancementOption[],
  name: string | undefined,
  detachment?: string,
): string | undefined {
  if (!name) return undefined
  const named = options.filter((option) => option.name === name)
  return (named.find((option) => detachment && option.from === detachment) ?? named[0])?.key
}
