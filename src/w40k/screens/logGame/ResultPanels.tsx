/*
 * Asks how the game ended, who went first, who defended and which secondary missions were played.
 * The panels keep no state of their own: they show the form's values and send edits back through
 * `change`. Scores pass through `withScore`, while the other fields are set directly. First turn
 * and defender share one kind of panel, in which an answer can be taken back.
 */
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { FormPanel } from '@/ui/FormPanel'
import { Segments } from '@/ui/Segments'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { withScore } from '@/w40k/battle/log/gameForm'
import { RESULT_META, RESULT_ORDER } from '@/w40k/battle/rules/results'
import { resultColour } from '../shared/BattleRow'
import { useGameForm } from './useGameForm'

export function ResultPanel() {
  // Pressing a result passes on `result` alone; the scores have their own fields and their own
  // changes.
  const { form, change } = useGameForm()
  useThemeRepaint()
  return (
    <FormPanel title={tr('Result')}>
      <Segments
        value={form.result}
        onChange={(result) => change({ result })}
        accent={resultColour(form.result)}
        options={RESULT_ORDER.map((value) => ({ value, label: tr(RESULT_META[value].label) }))}
      />
      <View style={styles.scores}>
        <Score side="me" label={tr('Your score')} />
        <View style={styles.dash}>
          <Text variant="title" tone="muted">
            -
          </Text>
        </View>
        <Score side="opponent" label={tr('Opponent')} />
      </View>
    </FormPanel>
  )
}

/**
 * Nothing is parsed here: the text goes to `withScore` as typed. It gets the form as it is at that
 * moment, so an edit to one side builds on the latest score of the other.
 */
function Score({ side, label }: { side: Side; label: string }) {
  const { form, change } = useGameForm()
  return (
    <View style={styles.score}>
      <TextField
        label={label}
        keyboardType="number-pad"
        placeholder="0"
        selectTextOnFocus
        value={form.scores[side]}
        onChangeText={(typed) => change((before) => withScore(before, side, typed))}
        style={styles.digits}
      />
    </View>
  )
}

/** Asks who had the first turn, and who defended. */
export function FirstTurnAndDefenderPanels() {
  // The two questions are independent, and either can stay unanswered.
  const { form, change } = useGameForm()
  return (
    <>
      <SidePanel
        title={tr('First Turn')}
        caption={tr('Optional. The Battle Log’s statistics show how you do going first and going second.')}
        value={form.firstTurn}
        onChange={(firstTurn) => change({ firstTurn })}
      />
      <SidePanel
        title={tr('Who Is Defender?')}
        caption={tr('Optional. The Battle Log’s statistics show how you do as attacker and as defender.')}
        value={form.defender}
        onChange={(defender) => change({ defender })}
      />
    </>
  )
}

/**
 * Props for a question about one of the two sides. The panel hands undefined to the segments as an
 * empty string, which matches neither option, so nothing is marked. With "me" chosen, pressing
 * "me" reports undefined, and pressing "opponent" reports "opponent".
 */
interface SidePanelProps {
  title: string
  caption: string
  /**
   * Undefined as long as the question is unanswered.
   */
  value: Side | undefined
  onChange: (side: Side | undefined) => void
}

/** Pressing the chosen side again clears the choice. */
const SidePanel = ({ title, caption, value, onChange }: SidePanelProps) => (
  <FormPanel title={title}>
    <Segments<Side | ''>
      value={value ?? ''}
      onChange={(side) => onChange(side === value || side === '' ? undefined : side)}
      options={[
        { value: 'me', label: tr('You') },
        { value: 'opponent', label: tr('Opponent') },
      ]}
    />
    <Text variant="caption" tone="muted">
      {caption}
    </Text>
  </FormPanel>
)

/**
 * Takes free text of up to 60 characters. The screen leaves this panel out of a patrol game.
 */
export function SecondariesPanel() {
  const { form, change } = useGameForm()
  const hint = tr('Secondary missions played (optional)')
  return (
    <FormPanel title={tr('Secondary Missions')}>
      <TextField
        accessibilityLabel={hint}
        placeholder={hint}
        maxLength={60}
        value={form.secondaries}
        onChangeText={(secondaries) => change({ secondaries })}
      />
    </FormPanel>
  )
}

/**
 * Both scores have `flex: 1`, so they share the width beside the dash equally. `flex-end` lines
 * the dash up with the bottom of the score fields.
 */
const styles = themedSheet(() => ({
  scores: { flexDirection: 'row', alignItems: 'flex-end', gap: Spacing.two },
  score: { flex: 1 },
  /** Same height as the fields. */
  dash: { height: 46, justifyContent: 'center' },
  digits: { textAlign: 'center', fontSize: 22 },
}))
