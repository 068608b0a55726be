/*
 * Lays out the wargear of one model type for the loadout editor. KitSections divides fixed
 * weapons, fixed abilities and weapon groups into ranged, melee and battlegear sections, fixed kit
 * first, and leaves the drawing of each group to the caller's slot function. WargearSlot is a
 * frame that can hold such a group's choices, and the exported helpers derive its heading and
 * limit text; KitSections uses none of them itself.
 */
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg } from '@/i18n/content'
import { translatedGear } from '@/i18n/gearNames'
import { titleCaseWeapon } from '@/i18n/naming'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Labelled } from '@/ui/Labelled'
import { Text } from '@/ui/Text'
import type { CompModel, WeaponGroup, WeaponProfile } from '@/w40k/data/records'
import { fixedCountOf } from '@/w40k/lists/loadout/carriedWeapons'
import type { LoadoutLookups } from './OptionRow'
import { countTag } from './optionLabels'
import { WeaponStats } from './WeaponStats'

interface SlotProps {
  name?: string
  /** Shown beside the name, such as "1 / 2". */
  count?: string
  /** Set if more options are picked than allowed. */
  over?: boolean
  /**
   * Only undefined hides this line, so an empty string would still render an empty Text. Captions,
   * in contrast, skip empty strings.
   */
  warning?: string
  /** Texts that apply to all of the slot's options. */
  captions?: readonly (string | undefined)[]
  children: ReactNode
}

/** The choices of one wargear slot under their name. */
export function WargearSlot({ name, count, over = false, warning, captions = [], children }: SlotProps) {
  // The name's Text is rendered even when only a count is given, because its flex: 1 pushes the
  // count to the end of the row.
  return (
    <View role="group" aria-label={name} style={styles.slot}>
      {(name !== undefined || count !== undefined) && (
        <View style={styles.head}>
          <Text variant="caption" tone="secondary" style={styles.name}>
            {name}
          </Text>
          {count !== undefined && (
            <Text variant="label" tone={over ? 'warning' : 'muted'}>
              {count}
            </Text>
          )}
        </View>
      )}
      {warning !== undefined && (
        <Text variant="caption" tone="warning">
          {warning}
        </Text>
      )}
      {captions.map((caption) =>
        caption ? <RulesText key={caption} variant="caption" tone="muted" text={caption} /> : null,
      )}
      {children}
    </View>
  )
}

interface KitSectionsProps {
  model: CompModel
  facts: LoadoutLookups
  /** Leaves out the wargear that every model always carries. */
  choicesOnly?: boolean
  /** Renders a slot of the model. */
  slot: (group: WeaponGroup) => ReactNode
}

/**
 * The battlegear flag wins even if the options have weapons. The check for no weapons must come
 * before every(), which is true for an empty array and would make such a group melee. One ranged
 * weapon among melee ones makes the whole group ranged.
 */
function kindOf({ battlegear, options }: WeaponGroup): 'ranged' | 'melee' | 'gear' {
  const weapons = options.flatMap((option) => option.weapons)
  if (battlegear || !weapons.length) return 'gear'
  return weapons.every(({ kind }) => kind === 'melee') ? 'melee' : 'ranged'
}

/** The wargear that models of a type carry or can choose: ranged weapons, then melee weapons, then battlegear. */
export function KitSections({ model, facts, choicesOnly = false, slot }: KitSectionsProps) {
  // Sorts a copy, since sort() works in place and would reorder the model's own data.
  const fixed = choicesOnly ? [] : [...model.fixedWeapons].sort((a, b) => a.name.localeCompare(b.name))
  const abilities = choicesOnly ? [] : (model.fixedAbilities ?? [])
  const slotsOf = (kind: ReturnType<typeof kindOf>) =>
    model.weaponGroups.filter((group) => kindOf(group) === kind)
  // Whatever isn't melee counts as ranged, so no fixed weapon drops out. The key includes the
  // range because profiles can share a name.
  const weaponsOf = (melee: boolean) =>
    fixed
      .filter(({ kind }) => (kind === 'melee') === melee)
      .map((weapon) => (
        <FixedWeapon key={`${weapon.name}|${weapon.range}`} weapon={weapon} model={model} facts={facts} />
      ))
  const sections = [
    { title: tr('Ranged'), kit: weaponsOf(false), slots: slotsOf('ranged') },
    { title: tr('Melee'), kit: weaponsOf(true), slots: slotsOf('melee') },
    {
      title: tr('Battlegear'),
      kit: abilities.map(({ name, text }) => (
        <View key={name} style={styles.fixed}>
          <Text variant="subheading" tone="secondary">
            {tg(name)}
          </Text>
          <RulesText variant="caption" text={text} />
        </View>
      )),
      slots: slotsOf('gear'),
    },
  ]
  // A section with neither kit nor slots yields false, which React doesn't render. The slot
  // function runs inside map, so the elements it returns need their own keys.
  return sections.map(
    ({ title, kit, slots }) =>
      kit.length + slots.length > 0 && (
        <Labelled key={title} label={title}>
          {kit}
          {slots.map(slot)}
        </Labelled>
      ),
  )
}

interface FixedWeaponProps {
  weapon: WeaponProfile
  model: CompModel
  facts: LoadoutLookups
}

function FixedWeapon({ weapon, model, facts }: FixedWeaponProps) {
  // A count of 1 is passed on as undefined so that countTag falls back to facts.countOf. With 2
  // here the tag is " ×2"; with 1 here and 3 from countOf it is " ×3", unless the name already
  // includes a number.
  const own = fixedCountOf(undefined, model, weapon.name)
  const count = countTag(weapon.name, own > 1 ? own : undefined, facts.countOf)
  return (
    <View style={styles.fixed}>
      <Text variant="subheading" tone="secondary">
        {tg(titleCaseWeapon(weapon.name)) + count}
      </Text>
      <WeaponStats weapon={weapon} buff={facts.buff} />
    </View>
  )
}

/** The slot's name, unless its only option has the same name. */
export const wargearSlotName = ({ name, options }: WeaponGroup): string | undefined =>
  options.length === 1 && titleCaseWeapon(options[0]?.name ?? '') === titleCaseWeapon(name)
    ? undefined
    : translatedGear(titleCaseWeapon(name))

/**
 * A limit of 0 still gives a text; only a missing limit gives none.
 */
export const rangedLimitText = ({ rangedMax }: WeaponGroup): string | undefined =>
  rangedMax === undefined ? undefined : tr('No more than {n} ranged weapons', { n: rangedMax })

const styles = themedSheet(() => ({
  slot: { gap: Spacing.one + 2 },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  name: { flex: 1 },
  fixed: { gap: Spacing.one, paddingHorizontal: Spacing.twoAndHalf },
}))
