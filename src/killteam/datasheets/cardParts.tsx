/*
 * Draws the parts of a datacard: a row of stats, a weapon with its figures and rules, and a
 * glossary of the rules that a set of weapons uses. Weapon rules arrive as one text, which
 * `weaponRuleEntries` splits and `weaponRuleOf` matches to known rules. An entry without a match
 * counts as the team's own: its tag is muted, and the glossary only names it. The stats and weapon
 * rows are memoized by value, so a parent's new render doesn't reach them while their props are
 * equal, and they call `useThemeRepaint` themselves.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { tr, trc } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { WEAPON_RULES, weaponRuleEntries, weaponRuleOf } from '../data/game'
import type { KTOperative, KTWeapon } from '../data/records'
import { withValue } from './ruleValue'

export { limitName, limitWords } from '../data/game'

/**
 * `op` asks for four fields only, so both a plain datacard and the result of `effectiveCard` fit.
 * Its `wounds` is the full number, while the separate `wounds` is what is left.
 */
interface KTStatsProps {
  op: Pick<KTOperative, 'apl' | 'move' | 'save' | 'wounds'>
  accent: string
  /** Wounds left in a battle. */
  wounds?: number
}

/**
 * Only the figures listed here are compared. If the component starts to show another one, add it
 * here, or the row will keep its old value.
 */
const sameStats = (before: KTStatsProps, now: KTStatsProps) =>
  before.accent === now.accent &&
  before.wounds === now.wounds &&
  (['apl', 'move', 'save', 'wounds'] as const).every((key) => before.op[key] === now.op[key])

/** Compares its props by value, since applying effects to a datacard creates a new object each time. */
export const KTStats = memo(function KTStats({ op, accent, wounds }: KTStatsProps) {
  useThemeRepaint()
  // The label is also the React key, so the four labels must differ in each language. Wounds are
  // checked against undefined because 0 is a valid number left: it has to show as "0/15" and not
  // as "15".
  const cells = [
    ['APL', String(op.apl)],
    [trc('stat-short', 'Move'), op.move],
    [trc('stat-short', 'Save'), op.save],
    [trc('stat-short', 'Wounds'), wounds === undefined ? String(op.wounds) : `${wounds}/${op.wounds}`],
  ]
  return (
    <View style={styles.stats}>
      {cells.map(([label, value]) => (
        <View key={label} style={[styles.stat, { borderColor: hexToRgba(accent, 0.3) }]}>
          <Text
            variant="label"
            tone="muted"
            numberOfLines={1}
            adjustsFontSizeToFit
            minimumFontScale={0.6}
            style={styles.statLabel}
          >
            {label}
          </Text>
          <Text variant="stat" numberOfLines={1} adjustsFontSizeToFit>
            {value}
          </Text>
        </View>
      ))}
    </View>
  )
}, sameStats)

/**
 * Comparing the JSON covers every figure of the weapon without listing them. Fields in a different
 * order would count as a change, which costs one extra render and nothing else.
 */
const sameWeapon = (before: KTWeaponRowProps, now: KTWeaponRowProps) =>
  before.accent === now.accent && JSON.stringify(before.w) === JSON.stringify(now.w)

interface KTWeaponRowProps {
  w: KTWeapon
  accent: string
}

/** One weapon with its figures and rules. */
export const KTWeaponRow = memo(function KTWeaponRow({ w, accent }: KTWeaponRowProps) {
  useThemeRepaint()
  // A weapon may have no rules. The check below compares the length with 0, since a bare 0 would
  // end up outside a `Text`, which React Native doesn't allow.
  const entries = weaponRuleEntries(w.wr)
  return (
    <View style={styles.weapon}>
      <View style={styles.weaponHead}>
        <Icon name={w.melee ? 'melee' : 'ranged'} size={14} color={accent} />
        <Text variant="subheading" style={styles.name}>
          {w.name}
        </Text>
      </View>
      <View style={styles.numbers}>
        <Num label={tr('ATK')} value={w.atk} />
        <Num label={tr('HIT')} value={w.hit} />
        <Num label={tr('DMG')} value={w.dmg} />
      </View>
      {entries.length > 0 && (
        <View style={styles.rules}>
          {entries.map((entry) => (
            <Tag key={entry} small label={entry} color={weaponRuleOf(entry) ? accent : Palette.textMuted} />
          ))}
        </View>
      )}
    </View>
  )
}, sameWeapon)

/**
 * An empty figure shows as a dash, so that the column isn't left blank.
 */
const Num = ({ label, value }: { label: string; value: string }) => (
  <View style={styles.number}>
    <Text variant="label" tone="muted" numberOfLines={1}>
      {label}
    </Text>
    <Text variant="stat" numberOfLines={1}>
      {value || '-'}
    </Text>
  </View>
)

/** Explains the rules of these weapons. */
export function KTWeaponRulesUsed({ weapons, accent }: { weapons: readonly KTWeapon[]; accent: string }) {
  // This hook has to stay above the early return, because React needs the same hooks to run in
  // each render.
  useThemeRepaint()
  // The set drops only identical entries: "Piercing 1" on two weapons is kept once, but "Piercing
  // 1" and "Piercing 2" both stay.
  const entries = [...new Set(weapons.flatMap(({ wr }) => weaponRuleEntries(wr)))]
  if (!entries.length) return null
  // Entries that belong to the same rule give one name here, so its text appears once. Those
  // without a known rule drop out and are collected in `ofTheTeam`.
  const ruleNames = [...new Set(entries.flatMap((entry) => weaponRuleOf(entry)?.name ?? []))]
  const ofTheTeam = entries.filter((entry) => !weaponRuleOf(entry))
  return (
    <View style={styles.glossary}>
      {ruleNames.map((name) => {
        // Finds every form in which these weapons have the rule. If "Piercing 1" and "Piercing 2"
        // belong to one rule, its heading is "Piercing 1 · Piercing 2".
        const seen = entries.filter((entry) => weaponRuleOf(entry)?.name === name)
        const text = WEAPON_RULES.find((rule) => rule.name === name)?.text ?? ''
        return (
          <View key={name}>
            <Text variant="label" color={accent}>
              {seen.join(' · ')}
            </Text>
            <Text variant="bodySm" tone="secondary">
              {withValue(tr(text), seen)}
            </Text>
          </View>
        )
      })}
      {ofTheTeam.length > 0 && (
        <Text variant="caption" tone="muted">
          {tr('Rules of this team’s own: {list}. Your team’s rules explain them.', {
            list: ofTheTeam.join(', '),
          })}
        </Text>
      )}
    </View>
  )
}

/**
 * Colours are read inside the function and not copied to constants on import, where they would
 * stay fixed. In `stat`, `flex: 1` with `minWidth: 0` keeps the four columns equally wide even if
 * a label is long.
 */
const styles = themedSheet(() => ({
  stats: { flexDirection: 'row', gap: Spacing.two },
  stat: {
    flex: 1,
    minWidth: 0,
    alignItems: 'center',
    paddingVertical: Spacing.two,
    paddingHorizontal: Spacing.one,
    borderWidth: 1,
    borderRadius: Radius.sm,
    backgroundColor: Palette.surfaceElevated,
  },
  statLabel: { letterSpacing: 0.8 },
  weapon: {
    gap: Spacing.two,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
  weaponHead: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  name: { flex: 1 },
  numbers: { flexDirection: 'row' },
  number: { flex: 1, alignItems: 'center' },
  rules: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one },
  glossary: { gap: Spacing.two },
}))
