/*
 * Lays out one unit's datasheet as a card: stat lines, ranged and melee weapons, keywords, rules,
 * then whatever the caller adds. Stat lines, weapons and keywords come from the datasheet, while
 * `Rules` also reads the list, whose faction and detachments decide what applies. `Weapons`
 * filters, names, sorts and counts the weapons of one kind and hands them to `Weapon` for drawing.
 * A section with nothing to show renders nothing, except that missing stat lines are replaced by a
 * message.
 */
import { type ReactNode, useMemo } from 'react'
import { View } from 'react-native'
import { KeywordChip } from '@/datasheets/KeywordChip'
import { RulesText } from '@/datasheets/RulesText'
import { tg, tgRule } from '@/i18n/content'
import { cleanWeaponName, titleCaseWeapon } from '@/i18n/naming'
import { tr } from '@/i18n/tr'
import { weaponStrip } from '@/i18n/weaponStrip'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { FontFamily, Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { Datasheet, WeaponKind, WeaponProfile } from '@/w40k/data/records'
import { StatLine } from '@/w40k/datasheets/StatLine'
import { browseWeaponCount } from '@/w40k/lists/loadout/carriedWeapons'
import { rosterShape, unitSizeAtTier } from '@/w40k/lists/loadout/unitSizes'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { profileInvuln } from '@/w40k/lists/stats/modelSaves'
import { defensiveSave, INVULN_NAME } from '@/w40k/lists/stats/saves'
import { datasheetRulesInList } from './datasheetRules'

interface CardBodyProps {
  rosterId: string
  unit: Datasheet
  /**
   * Reaches the rules section alone; stat lines and weapons are the same for an ally.
   */
  alliedFactionId?: string
  /** Shown below the datasheet. */
  children: ReactNode
}

/** The compact datasheet of a unit that is not in the list yet. */
export function CompactDatasheet({ rosterId, unit, alliedFactionId, children }: CardBodyProps) {
  return (
    <View style={styles.body}>
      <Profiles unit={unit} />
      <Weapons unit={unit} kind="ranged" />
      <Weapons unit={unit} kind="melee" />
      {unit.keywords.length > 0 && (
        <Text variant="caption" tone="muted">
          {unit.keywords.map(tg).join(' · ')}
        </Text>
      )}
      <Rules rosterId={rosterId} unit={unit} alliedFactionId={alliedFactionId} />
      {children}
    </View>
  )
}

function Profiles({ unit }: { unit: Datasheet }) {
  const { statlines } = unit
  if (!statlines.length) {
    return (
      <Text variant="bodySm" tone="muted">
        {tr('No 10th-edition datasheet found for this unit yet. Points only.')}
      </Text>
    )
  }
  // Looked up once for the whole unit; `profileInvuln` then settles what each stat line shows,
  // using its label.
  const invuln = defensiveSave(unit, INVULN_NAME)
  return statlines.map((line) => (
    <View key={line.label} style={styles.part}>
      {statlines.length > 1 && (
        <Text variant="label" tone="secondary">
          {tg(line.label)}
        </Text>
      )}
      <StatLine stats={line} base={line.base} inv={profileInvuln({ label: line.label }, unit, invuln)} />
    </View>
  ))
}

function Weapons({ unit, kind }: { unit: Datasheet; kind: WeaponKind }) {
  // Stays above the early return below, because React needs the same hooks to run in each render.
  const { accent } = useFactionTheme().faction
  // `filter` makes a new array, so the sort leaves the datasheet's own weapon order alone. The
  // cleaned name serves for sorting and display, while the raw `weapon.name` is kept for the count
  // lookup.
  const weapons = unit.weapons
    .filter((weapon) => weapon.kind === kind)
    .map((weapon) => ({ weapon, name: cleanWeaponName(weapon.name) }))
    .sort((a, b) => a.name.localeCompare(b.name))
  if (!weapons.length) return null
  // No unit in the list exists yet to read a loadout from, so the counts rest on the datasheet's
  // composition and a unit size taken without naming a tier.
  const countOf = browseWeaponCount(rosterShape(unit).composition, unitSizeAtTier(unit))
  return (
    <View style={styles.part}>
      <View style={styles.heading}>
        <Icon name={kind} size={13} color={accent} />
        <Text variant="label" color={accent}>
          {kind === 'ranged' ? tr('Ranged') : tr('Melee')}
        </Text>
      </View>
      {weapons.map(({ weapon, name }, at) => (
        <Weapon key={at} unit={unit} weapon={weapon} name={name} count={countOf(weapon.name)} />
      ))}
    </View>
  )
}

interface WeaponProps {
  unit: Datasheet
  weapon: WeaponProfile
  name: string
  /**
   * Printed only above 1: a count of 3 adds " ×3" to the name, a count of 1 adds nothing.
   */
  count: number
}

function Weapon({ unit, weapon, name, count }: WeaponProps) {
  return (
    <View style={styles.weapon}>
      <Text variant="bodySm">{tg(titleCaseWeapon(name)) + (count > 1 ? ` ×${count}` : '')}</Text>
      <Text variant="caption" tone="secondary" style={styles.strip}>
        {weaponStrip(weapon)}
      </Text>
      {weapon.keywords.length > 0 && (
        <View style={styles.chips}>
          {weapon.keywords.map((keyword) => (
            <KeywordChip key={keyword} accent label={keyword} abilities={unit.abilities} />
          ))}
        </View>
      )}
    </View>
  )
}

function Rules({ rosterId, unit, alliedFactionId }: Omit<CardBodyProps, 'children'>) {
  // Subscribe only to the fields of the list that decide which rules apply.
  const { edition, factionId, detachmentNames } = useRosters((state) => {
    // An unknown roster id falls back to an empty object, so all three fields are undefined and
    // the section renders nothing.
    const { edition, factionId, detachmentNames } = state.getRoster(rosterId) ?? {}
    return { edition, factionId, detachmentNames }
  })
  // Depends on the single fields, since the selector above builds a new object whenever it runs.
  // An empty `detachmentNames` array is truthy, so a list without a detachment still gets its
  // other rules.
  const rules = useMemo(
    () =>
      factionId &&
      detachmentNames &&
      datasheetRulesInList({ edition, factionId, detachmentNames }, unit, alliedFactionId),
    [edition, factionId, detachmentNames, unit, alliedFactionId],
  )
  if (!rules) return null
  // Innate abilities come first and get an empty `kind`, which suppresses the tag that the other
  // rows carry.
  return [...rules.innate.map((ability) => ({ ...ability, kind: '' })), ...rules.rows].map((rule, at) => (
    <View key={at} style={styles.part}>
      <View style={styles.heading}>
        <Text variant="bodySm" tone="accent" style={styles.ruleName}>
          {tgRule(rule.name)}
        </Text>
        {rule.kind !== '' && <Tag small label={tr(rule.kind)} />}
      </View>
      {rule.description ? <RulesText variant="bodySm" tone="secondary" text={rule.description} /> : null}
    </View>
  ))
}

/**
 * `ruleName` may shrink so that a long name wraps instead of pushing its tag out of the row.
 */
const styles = themedSheet(() => ({
  body: {
    gap: Spacing.three,
    padding: Spacing.twoAndHalf,
    borderTopWidth: 1,
    borderColor: Palette.line,
  },
  part: { gap: Spacing.one },
  heading: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  weapon: { gap: 2, marginTop: 2 },
  strip: { fontFamily: FontFamily.mono },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one, marginTop: 2 },
  ruleName: { flexShrink: 1 },
}))
