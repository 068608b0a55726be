/*
 * Draws the entry page of the rules reference: a row for each sub-page, then a panel that explains
 * the section and links to the official downloads. The rows come from a list built anew on each
 * render, with counts taken from the data so that they follow any change to it. Sub-pages open
 * through the app's own navigation, while the downloads button goes through openRules.
 */
import { View } from 'react-native'
import { GLOSSARY_COUNT } from '@/i18n/glossary'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon, type IconName } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { CORE_RULES_SECTIONS } from '@/w40k/data/coreRules'
import { CORE_STRATAGEMS } from '@/w40k/data/coreStratagems'
import { SECONDARY_COUNT } from '@/w40k/data/secondaryCards'
import { openRules } from './openRules'
import { rulesDownloadsUrl } from './rulesSettings'

interface Page {
  /**
   * Already translated, as is the subtitle, so the screen draws both as they are.
   */
  title: string
  sub: string
  icon: IconName
  /**
   * Serves as the React key as well as the target, so two rows must not share a path.
   */
  path: string
}

/**
 * A function and not a constant, so that the texts are translated at each render and not fixed
 * when the module loads. The names in braces must match the keys of the values passed along; where
 * a constant is passed in shorthand, renaming it breaks the match. The rule count adds up the
 * entries of all sections: two sections with 3 and 5 entries give 2 sections and 8 rules.
 */
const pages = (): Page[] => [
  {
    title: tr('Core Rules Index'),
    sub: tr('{CORE_RULES_SECTIONSCount} sections · {subCount} rules · opens the official text', {
      CORE_RULES_SECTIONSCount: CORE_RULES_SECTIONS.length,
      subCount: CORE_RULES_SECTIONS.reduce((sum, { entries }) => sum + entries.length, 0),
    }),
    icon: 'patch-notes',
    path: '/rules/core',
  },
  {
    title: tr('Primary Missions'),
    sub: tr('The 5×5 disposition matrix and every scoring card'),
    icon: 'battle',
    path: '/rules/primary',
  },
  {
    title: tr('Secondary Missions'),
    sub: tr('{SECONDARY_COUNT} cards · fixed and tactical scoring', { SECONDARY_COUNT }),
    icon: 'star',
    path: '/rules/secondaries',
  },
  {
    title: tr('Core Stratagems'),
    sub: tr('{CORE_STRATAGEMSCount} every army can use', { CORE_STRATAGEMSCount: CORE_STRATAGEMS.length }),
    icon: 'spark',
    path: '/rules/stratagems',
  },
  {
    title: tr('Keywords & Weapon Abilities'),
    sub: tr('{GLOSSARY_COUNT} entries · what the bracketed tags mean', { GLOSSARY_COUNT }),
    icon: 'rosters',
    path: '/rules/glossary',
  },
]

/** Links to every page of the rules reference. */
export function RulesHubScreen() {
  // Returns the props that make a row lead to a path. They are spread after the role and before
  // the style, so a role among them would win, whereas a style would be replaced by the one given
  // here.
  const wayTo = useWayToPage()
  // The plain accent colours the stripes and row icons, the bright one the icon in the outlined
  // button.
  const { accent, accentBright } = useFactionTheme().faction
  return (
    <Screen>
      <ScreenHeader title={tr('Rules Reference')} overline={tr('Look it up')} />
      {pages().map(({ title, sub, icon, path }) => (
        <Pressable
          key={path}
          accessibilityRole="button"
          {...wayTo(path)}
          style={({ pressed }) => [styles.page, pressed && styles.pressed]}
        >
          <View style={[styles.stripe, { backgroundColor: accent }]} />
          <Icon name={icon} size={22} color={accent} />
          <View style={styles.texts}>
            <Text variant="subheading">{title}</Text>
            <Text variant="caption" tone="muted">
              {sub}
            </Text>
          </View>
          <Icon name="chevron-right" size={16} color={Palette.textMuted} />
        </Pressable>
      ))}
      <Panel accent title={tr('About this section')}>
        <View style={styles.about}>
          <Text variant="bodySm" tone="secondary">
            {tr(
              'Quorvel doesn’t reproduce the core rules. The index tells you which section and page a rule lives on and opens the publisher’s own free download so you read it from the source. The mission, stratagem and keyword pages are Quorvel’s own summaries, written for this app. Always check the official card or rulebook if a game hangs on the exact wording.',
            )}
          </Text>
          <AccentButton
            fullWidth
            variant="outline"
            left={<Icon name="share" size={16} color={accentBright} />}
            title={tr('OFFICIAL RULES DOWNLOADS')}
            onPress={() => openRules(rulesDownloadsUrl())}
          />
        </View>
      </Panel>
    </Screen>
  )
}

/**
 * The stripe is positioned absolutely, so it takes no room in the row and spans its full height;
 * the hidden overflow clips it to the rounded corners. The texts take the remaining width and may
 * shrink below their natural size, which keeps the chevron inside the row.
 */
const styles = themedSheet(() => ({
  page: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.three,
    minHeight: 64,
    padding: Spacing.three,
    borderWidth: 1,
    borderRadius: Radius.md,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
    overflow: 'hidden',
  },
  pressed: { backgroundColor: Palette.surfaceElevated },
  stripe: { position: 'absolute', left: 0, top: 0, bottom: 0, width: 4 },
  texts: { flex: 1, minWidth: 0 },
  about: { gap: Spacing.three },
}))
