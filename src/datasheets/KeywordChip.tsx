import { createContext, use, useMemo, useRef, useState } from 'react'
import { type StyleProp, type TextStyle, View, type ViewStyle } from 'react-native'
import { lookupAbility } from '@/i18n/glossary'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, type TextVariant } from '@/theme/tokens'
import { useGameText } from '@/ui/gameText'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { Rect } from './cardPlacement'
import { KeywordCard } from './KeywordCard'
import { type KeywordEntry, useRulesKeywords } from './rulesKeywords'

type Abilities = readonly { name: string; description: string }[]

/** The abilities of the surrounding datasheet. A chip also looks for its keyword among them. */
export const SheetAbilitiesContext = createContext<Abilities | undefined>(undefined)

export interface KeywordChipProps {
  /** The keyword as the datasheet prints it, in English. */
  label: string
  accent?: boolean
  small?: boolean
  color?: string
  /** If either style is set, the chip is a plain box instead of a tag. */
  chipStyle?: StyleProp<ViewStyle>
  textStyle?: StyleProp<TextStyle>
  textColor?: string
  /** Text variant. Only used if `chipStyle` or `textStyle` is set. */
  variant?: TextVariant
  abilities?: Abilities
  /** The rule to show, or null if there is none. If undefined, the keyword is looked up. */
  entry?: KeywordEntry | null
}

/** Keeps a long keyword within its row, so that it wraps: "Verheerende Verwundungen: nicht Monster/Fahrzeug". */
const IN_ITS_ROW = { maxWidth: '100%' } as const

/** A keyword or the name of a rule. If its rule is known, a tap shows it. */
export function KeywordChip({ label, abilities, entry: given, ...look }: KeywordChipProps) {
  const around = use(SheetAbilitiesContext)
  const known = abilities ?? around
  const { lookup } = useRulesKeywords()
  const tg = useGameText()
  const entry = useMemo(
    () => (given === undefined ? (lookup(label) ?? lookupAbility(label, known)) : given),
    [given, lookup, label, known],
  )
  const chip = useRef<View>(null)
  const [anchor, setAnchor] = useState<Rect | null>(null)
  const face = <ChipFace label={tg(label)} info={entry !== null} {...look} />
  if (!entry) return face
  const open = () =>
    chip.current?.measureInWindow((x, y, width, height) => setAnchor({ x, y, width, height }))
  return (
    <>
      <Pressable ref={chip} accessibilityRole="button" hitSlop={6} onPress={open} style={IN_ITS_ROW}>
        {face}
      </Pressable>
      {anchor && <KeywordCard entry={entry} anchor={anchor} onClose={() => setAnchor(null)} />}
    </>
  )
}

type FaceProps = Omit<KeywordChipProps, 'abilities' | 'entry'> & { info: boolean }

function ChipFace({
  label,
  info,
  accent,
  small,
  color,
  chipStyle,
  textStyle,
  textColor,
  variant = 'label',
}: FaceProps) {
  const { faction } = useFactionTheme()
  if (!chipStyle && !textStyle) {
    return <Tag label={label} accent={accent} small={small} color={color} info={info} />
  }
  const underline: TextStyle = {
    borderBottomWidth: 1,
    borderStyle: 'dotted',
    borderBottomColor: hexToRgba(Palette.text, 0.45),
  }
  return (
    <View style={[IN_ITS_ROW, chipStyle]}>
      <Text variant={variant} color={textColor ?? faction.accent} style={[info && underline, textStyle]}>
        {label}
      </Text>
    </View>
  )
}
