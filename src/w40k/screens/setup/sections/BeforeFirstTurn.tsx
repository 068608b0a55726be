/*
 * Renders a numbered checklist panel from a fixed list of step texts, translated at render time.
 * The setup is only read, never changed: it decides whether a combat patrol game adds reserve
 * notes and whether a kotc game adds a line about zones. The notes go to the first step alone,
 * while the zones line stands below the whole list. Each row then cuts its translated text into a
 * heading and a body before drawing it.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { KOTC_SETUP_LINES } from '@/w40k/battle/rules/formats/kotcBattle'
import { patrolReserveTexts } from '@/w40k/battle/rules/formats/patrolBattle'
import { opponentPatrolBox } from '@/w40k/battle/setup/opponent'
import { playedGameType } from '@/w40k/battle/setup/setup'
import { BEFORE_FIRST_TURN } from '@/w40k/battle/setup/steps'
import { KOTC } from '@/w40k/lists/formats/kotc'
import { rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import { useSetup } from '../SetupProvider'
import { sectionStyle } from './sectionStyle'

/** Checklist of what the players still have to do at the table. */
export function BeforeFirstTurn() {
  const inColosseum = useSetup((setup) => playedGameType(setup) === 'kotc')
  // The Set collapses both sides to one entry when they resolve to the same patrol, so its reserve
  // texts aren't listed twice. That matters beyond looks, because each text is also the React key
  // of its note.
  const reserves = useSetup((setup) =>
    playedGameType(setup) === 'combat-patrol'
      ? [...new Set([setup.list && rosterPatrol(setup.list), opponentPatrolBox(setup)])].flatMap(
          patrolReserveTexts,
        )
      : [],
  )
  return (
    <Panel title={tr('Before the First Turn')}>
      <View style={sectionStyle}>
        {BEFORE_FIRST_TURN.map((text, at) => (
          <ChecklistRow key={text} n={at + 1} text={tr(text)} notes={at === 0 ? reserves : []} />
        ))}
        {inColosseum && (
          <Text variant="caption" tone="muted">
            {tr(KOTC_SETUP_LINES.zones, { n: KOTC.deploymentInches })}
          </Text>
        )}
      </View>
    </Panel>
  )
}

/** Splits "Heading: what to do". A translation may have no heading. */
function splitHeading(text: string): [heading: string, rest: string] {
  // Only the first colon splits, so later ones stay in the body. "Roll off: pick a side" has its
  // colon at 8, giving "Roll off" and "Pick a side".
  const colon = text.indexOf(':')
  // Covers both -1 (no colon) and 0 (a leading colon, which would leave an empty heading). The
  // empty second value makes the row leave out its body line.
  if (colon < 1) return [text, '']
  const rest = text.slice(colon + 1).trim()
  return [text.slice(0, colon), rest.charAt(0).toUpperCase() + rest.slice(1)]
}

function ChecklistRow({ n, text, notes }: { n: number; text: string; notes: readonly string[] }) {
  const { accent } = useFactionTheme().faction
  const [heading, rest] = splitHeading(text)
  return (
    <View style={styles.row}>
      <View
        style={[
          styles.number,
          { borderColor: hexToRgba(accent, 0.55), backgroundColor: hexToRgba(accent, 0.1) },
        ]}
      >
        <Text variant="label" tone="accent">
          {n}
        </Text>
      </View>
      <View style={styles.texts}>
        <Text variant="bodySm">{heading}</Text>
        {rest !== '' && (
          <Text variant="caption" tone="secondary">
            {rest}
          </Text>
        )}
        {notes.map((note) => (
          <Text key={note} variant="caption" tone="accent">
            {note}
          </Text>
        ))}
      </View>
    </View>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', gap: Spacing.two },
  number: {
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: Radius.xs,
  },
  texts: { flex: 1, minWidth: 0 },
}))
