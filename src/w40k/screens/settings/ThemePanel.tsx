import { memo, type Ref, useRef, useState } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { afterNextPaint } from '@/platform/afterNextPaint'
import { Pressable } from '@/platform/Pressable'
import { lookChoiceOf, type ModePref, type TextScale } from '@/theme/appearance'
import { hexToRgba } from '@/theme/colour'
import { DEFAULT_FACTION, FactionList } from '@/theme/factionThemes'
import { applyLookChoice, lookChoiceRows } from '@/theme/lookChoices'
import { ThemeOfPage, useFactionTheme, useTextScale, useThemeRepaint } from '@/theme/ThemeProvider'
import { CUSTOM_THEME_PREFIX } from '@/theme/themePrefs'
import { accentOnPage, Palette, Radius, Spacing, scaledType, themedSheet } from '@/theme/tokens'
import { useLayoutLock } from '@/ui/arrange/arrangementPrefs'
import { ColorWheel } from '@/ui/ColourWheel'
import type { IconName } from '@/ui/Icon'
import { OptionRowBody } from '@/ui/OptionRowBody'
import { Panel } from '@/ui/Panel'
import { Segments } from '@/ui/Segments'
import { Text } from '@/ui/Text'
import { DeferredThemeSection, useIsOutOfSight } from './DeferredThemeSection'
import { OnOffSwitch } from './OnOffSwitch'
import { Setting, Settings } from './Setting'

interface ThemePanelProps {
  /** Called when a finger touches the colour wheel, and when it leaves it. */
  onMixing: (mixing: boolean) => void
}

/** Settings for the app's appearance. */
export function ThemePanel({ onMixing }: ThemePanelProps) {
  useThemeRepaint()
  return (
    <Panel accent title={tr('App Theme')}>
      <Settings>
        <LookSwitch />
        <ModeSwitch />
        <TextSizeSwitch />
        <LayoutLockSwitch />
        <AccentChoice />
        <DeferredThemeSection>
          <CustomColour onMixing={onMixing} />
        </DeferredThemeSection>
      </Settings>
    </Panel>
  )
}

/** Shows the pressed option as chosen at once, since the page takes a while to follow. */
function useOptimisticChoice<T>(value: T, apply: (value: T) => unknown) {
  const [pressed, setPressed] = useState<T>()
  const choose = (next: T) => {
    setPressed(next)
    afterNextPaint(() => {
      apply(next)
      setPressed((latest) => (latest === next ? undefined : latest))
    })
  }
  return [pressed ?? value, choose] as const
}

function LookSwitch() {
  const theme = useFactionTheme()
  const [choice, choose] = useOptimisticChoice(lookChoiceOf(theme.look, theme.artOn), (key) =>
    applyLookChoice(key, theme),
  )
  return (
    <Setting title={tr('Theme')}>
      {lookChoiceRows().map(({ key, label, sub }) => (
        <OptionRowBody
          key={key}
          label={label}
          sub={sub}
          selected={key === choice}
          onPress={() => choose(key)}
        />
      ))}
    </Setting>
  )
}

function ModeSwitch() {
  const { mode, modePref, setModePref } = useFactionTheme()
  const [choice, choose] = useOptimisticChoice(modePref, setModePref)
  const option = (value: ModePref, label: string, icon: IconName) => ({
    value,
    label,
    icon,
    // "Automatycznie" has to fit into a third of a small phone.
    labelStyle: { letterSpacing: 0 },
    accessibilityLabel: tr('{label} appearance', { label }),
  })
  return (
    <Setting title={tr('Appearance')}>
      <Segments
        options={[
          option('dark', tr('Dark'), 'moon'),
          option('light', tr('Light'), 'sun'),
          option('auto', tr('Automatic'), 'mode-auto'),
        ]}
        value={choice}
        onChange={(value) => {
          if (value !== choice) choose(value)
        }}
      />
      {modePref === 'auto' && (
        <Text variant="caption" tone="muted">
          {tr('Following this phone: {mode}', { mode: mode === 'light' ? tr('Light') : tr('Dark') })}
        </Text>
      )}
    </Setting>
  )
}

function TextSizeSwitch() {
  const { setTextScale } = useFactionTheme()
  const [choice, choose] = useOptimisticChoice(useTextScale(), setTextScale)
  const option = (value: TextScale, label: string) => ({
    value,
    label,
    labelStyle: { ...scaledType('subheading', value), textTransform: 'none' as const },
    accessibilityLabel: tr('{label} text size', { label }),
  })
  return (
    <Setting title={tr('Text Size')}>
      <Segments
        options={[
          option('default', tr('Default')),
          option('large', tr('Large')),
          option('largest', tr('Largest')),
        ]}
        value={choice}
        onChange={choose}
      />
    </Setting>
  )
}

function LayoutLockSwitch() {
  const [locked, setLocked] = useLayoutLock()
  return (
    <OnOffSwitch
      title={tr('Lock Layout')}
      on={locked}
      onChange={setLocked}
      note={
        locked
          ? tr('Panels, sections and cards stay where they are.')
          : tr('Hold a panel, section or card to move it.')
      }
      spoken={(label) => tr('Lock Layout {label}', { label })}
    />
  )
}

function AccentChoice() {
  const { themePref, setThemePref } = useFactionTheme()
  return (
    <>
      <Setting title={tr('Accent')}>
        <OptionRowBody
          label={tr('Automatic')}
          sub={tr('Match your active force')}
          selected={themePref === 'auto'}
          onPress={() => setThemePref('auto')}
        />
      </Setting>
      <Setting title={tr('Faction Themes')}>
        <View style={styles.pills}>
          <FactionPills to={UPPER_PILLS} />
          <LowerPills />
        </View>
        <OptionRowBody
          label="Quorvel"
          sub={tr('The neutral console theme')}
          swatch={accentOnPage(DEFAULT_FACTION.accent)}
          selected={themePref === 'default'}
          onPress={() => setThemePref('default')}
        />
      </Setting>
    </>
  )
}

/**
 * Number of faction buttons that fit on a phone's screen. If the others are off-screen, they change colour a moment
 * later.
 */
const UPPER_PILLS = 8

function LowerPills() {
  const first = useRef<View>(null)
  return (
    <ThemeOfPage covered={useIsOutOfSight(first)}>
      <FactionPills from={UPPER_PILLS} first={first} />
    </ThemeOfPage>
  )
}

interface FactionPillsProps {
  from?: number
  to?: number
  first?: Ref<View>
}

const FactionPills = memo(function FactionPills({ from = 0, to, first }: FactionPillsProps) {
  const { themePref, setThemePref } = useFactionTheme()
  return FactionList.slice(from, to).map(({ id, name, accent }, at) => (
    <FactionPill
      key={id}
      ref={at ? undefined : first}
      name={tg(name)}
      accent={accentOnPage(accent)}
      selected={themePref === id}
      onPress={() => setThemePref(id)}
    />
  ))
})

interface FactionPillProps {
  ref?: Ref<View>
  name: string
  accent: string
  selected: boolean
  onPress: () => void
}

function FactionPill({ ref, name, accent, selected, onPress }: FactionPillProps) {
  return (
    <Pressable
      ref={ref}
      accessibilityRole="button"
      accessibilityState={{ selected }}
      hitSlop={4}
      onPress={onPress}
      style={[styles.pill, selected && { borderColor: accent, backgroundColor: hexToRgba(accent, 0.16) }]}
    >
      <View style={[styles.dot, { backgroundColor: accent }]} />
      <Text variant="bodySm" style={styles.pillName}>
        {name}
      </Text>
    </Pressable>
  )
}

const CustomColour = memo(function CustomColour({ onMixing }: ThemePanelProps) {
  const { themePref, setThemePref, faction, mode, look } = useFactionTheme()
  const chosen = themePref.startsWith(CUSTOM_THEME_PREFIX)
    ? themePref.slice(CUSTOM_THEME_PREFIX.length)
    : undefined
  // Forget the last mixed colour when the appearance changes, because the accents change too.
  const appearance = `${mode} ${look}`
  const [offer, setOffer] = useState({ appearance, colour: chosen })
  if (offer.appearance !== appearance) setOffer({ appearance, colour: chosen })
  const swatch = chosen ?? offer.colour ?? faction.accent

  function choose(colour: string) {
    setOffer({ appearance, colour })
    setThemePref(CUSTOM_THEME_PREFIX + colour)
  }

  return (
    <Setting title={tr('Custom Colour')}>
      <OptionRowBody
        label={tr('Custom')}
        sub={tr('Pick any accent with the wheel below')}
        swatch={swatch}
        selected={chosen !== undefined}
        onPress={() => choose(swatch)}
      />
      <ColorWheel
        color={swatch}
        onChange={choose}
        onDragStart={() => onMixing(true)}
        onDragEnd={() => onMixing(false)}
      />
    </Setting>
  )
})

const styles = themedSheet(() => ({
  pills: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    maxWidth: '100%',
    minHeight: 36,
    paddingVertical: Spacing.one,
    paddingHorizontal: Spacing.three,
    borderWidth: 1,
    borderColor: Palette.lineStrong,
    borderRadius: Radius.pill,
    backgroundColor: Palette.surfaceElevated,
  },
  dot: { width: 10, height: 10, borderRadius: 5 },
  pillName: { flexShrink: 1 },
}))
