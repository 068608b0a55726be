import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { wordsWithoutPunctuation } from '@/basics/names'
import { RulesText } from '@/datasheets/RulesText'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { TextScales } from '@/theme/appearance'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme, useTextScale, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, SMALLEST_TEXT, Spacing, themedSheet } from '@/theme/tokens'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { HH3Option, HH3Weapon, HH3WeaponMode } from '../../data/records'
import { HH3RuleChips } from '../../datasheets/RuleChips'
import { modeCells } from '../../datasheets/weaponRules'
import { priceOf } from '../unit/OptionRow'

interface WeaponBlockProps {
  weapon?: HH3Weapon
  /** The name shown for the weapon. Without it, only the weapon's profiles are shown. */
  label?: string
  /** Shown beside the label. */
  tags?: ReactNode
}

/** A weapon: the figures of each profile, and its rules. */
export function WeaponBlock({ weapon, label, tags }: WeaponBlockProps) {
  const modes = weapon?.modes ?? []
  // A profile without a name of its own is shown with the weapon's name.
  const nameOf = ({ mode }: HH3WeaponMode) => mode ?? weapon!.name
  const [only, ...others] = modes
  if (
    label !== undefined &&
    only &&
    !others.length &&
    wordsWithoutPunctuation(nameOf(only)) === wordsWithoutPunctuation(weapon!.name)
  ) {
    return <ProfileLine name={label} mode={only} tags={tags} />
  }
  return (
    <View style={styles.weapon}>
      {label !== undefined && (
        <View style={styles.line}>
          <Text variant="subheading" style={styles.name}>
            {label}
          </Text>
          {tags}
        </View>
      )}
      {modes.map((mode, at) => (
        <ProfileLine key={`${at} ${mode.mode}`} name={nameOf(mode)} mode={mode} small={label !== undefined} />
      ))}
    </View>
  )
}

interface ProfileLineProps {
  name: string
  mode: HH3WeaponMode
  tags?: ReactNode
  /** Smaller, for a profile listed below its weapon's name. */
  small?: boolean
}

function ProfileLine({ name, mode, tags, small = false }: ProfileLineProps) {
  useThemeRepaint()
  const textScale = useTextScale()
  const minWidth = 26 * TextScales[textScale]
  return (
    <View style={styles.profile}>
      <View style={styles.line}>
        <Text
          variant={small ? 'bodySm' : 'subheading'}
          tone={small ? 'secondary' : 'primary'}
          style={styles.name}
        >
          {name}
        </Text>
        {tags}
        <View style={styles.cells}>
          {modeCells(mode).map(({ label, value }) => (
            <View
              key={label}
              accessible
              accessibilityLabel={`${label} ${value}`}
              style={[styles.cell, { minWidth }]}
            >
              <Text variant="label" tone="muted" style={styles.cellLabel}>
                {label}
              </Text>
              <Text variant="mono" tone="accent">
                {value}
              </Text>
            </View>
          ))}
        </View>
      </View>
      <HH3RuleChips mode={mode} />
    </View>
  )
}

interface OptionBoxProps {
  name: string
  weapon?: HH3Weapon
  wargearText?: string
  /** Whether the model carries the item by default. */
  usual?: boolean
  tags?: ReactNode
  children?: ReactNode
}

/** An item that a model carries or may take. */
export function OptionBox({ name, weapon, wargearText, usual = false, tags, children }: OptionBoxProps) {
  const { accent } = useFactionTheme().faction
  return (
    <View style={[styles.box, { borderColor: usual ? hexToRgba(accent, 0.5) : Palette.lineStrong }]}>
      <WeaponBlock weapon={weapon} label={name} tags={tags} />
      {wargearText && <RulesText variant="caption" tone="muted" text={wargearText} />}
      {children}
    </View>
  )
}

interface OptionTagsProps {
  option: { points?: number; perModel?: true }
  /** A label beside the price. */
  mark?: string
}

export function OptionTags({ option, mark }: OptionTagsProps) {
  const price = priceOf(option)
  return (
    <>
      {mark !== undefined && <Tag small accent label={mark} />}
      {price && (
        <Text variant="mono" tone="accent">
          {price}
        </Text>
      )}
    </>
  )
}

/** An option of a group as the datasheet prints it. */
export const PrintedOption = (props: { option: HH3Option; usual: boolean }) => {
  const { option, usual } = props
  const subTypeGate = option.subTypeGate?.join(tr(' or '))
  const only = subTypeGate && tr('{subTypeGate} models only', { subTypeGate })
  return (
    <OptionBox
      name={tg(option.name)}
      weapon={option.weapon}
      wargearText={option.wargearText}
      usual={usual}
      tags={<OptionTags option={option} mark={usual ? tr('Default') : only} />}
    />
  )
}

const styles = themedSheet(() => ({
  weapon: { gap: Spacing.one + 2 },
  profile: { gap: Spacing.half },
  line: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: Spacing.two,
    rowGap: Spacing.half,
  },
  name: { flexGrow: 1, flexShrink: 1, flexBasis: 110 },
  cells: { flexDirection: 'row', gap: Spacing.one, marginLeft: 'auto' },
  cell: { alignItems: 'center' },
  cellLabel: { fontSize: SMALLEST_TEXT, lineHeight: 12, letterSpacing: 0.5 },
  box: {
    gap: Spacing.one,
    paddingHorizontal: Spacing.twoAndHalf,
    paddingVertical: Spacing.two,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: Radius.sm,
    backgroundColor: hexToRgba(Palette.text, 0.03),
  },
}))
