import { useState } from 'react'
import { ScrollView } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { accentOnPage, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { DataRow } from '@/ui/DataRow'
import { Dialog } from '@/ui/Dialog'
import { PasteField } from '@/ui/PasteField'
import { usePageEffect } from '@/ui/pageOpening'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import type { EditionId } from '@/w40k/data/records'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { leftOutLine, type OpponentListResult, opponentListProblem } from '@/w40k/sharing/import/opponentList'
import { BattleReadyRow } from './BattleReadyRow'
import { readOpponentArmy } from './readOpponentArmy'

interface PasteListSheetProps {
  /** Stored with the army as its player's name. */
  playerName?: string
  /** Edition of the battle; defaults to the 11th. */
  edition?: EditionId
  onUse: (army: SharedArmy) => void
  onClose: () => void
  /** Set for a logged battle, with the opponent's faction as it was recorded. */
  afterGame?: { factionId?: string }
}

const TYPING_PAUSE_MS = 300
/** A shorter text is probably still being typed, so no problem is shown. */
const SHORT_TEXT = 20

/** The result of reading a text. Until it is ready, the result for the previous text. */
function useOpponentListResult(text: string, displayName?: string, edition?: EditionId) {
  const [known, setKnown] = useState<{ text: string; result: OpponentListResult }>({
    text: '',
    result: { kind: 'empty' },
  })
  usePageEffect(() => {
    let latest = true
    const timer = setTimeout(async () => {
      const found = await readOpponentArmy(text, edition, displayName)
      if (latest) setKnown({ text, result: found })
    }, TYPING_PAUSE_MS)
    return () => {
      latest = false
      clearTimeout(timer)
    }
  }, [text, displayName, edition])
  return { result: known.result, isReading: known.text !== text }
}

/** Reads the opponent's army from a text or code that the player pastes. */
export function PasteListSheet({ playerName, edition, onUse, onClose, afterGame }: PasteListSheetProps) {
  const [text, setText] = useState('')
  const [ready, setReady] = useState(true)
  const { result, isReading } = useOpponentListResult(text, playerName, edition)
  const army = result.kind === 'army' ? result.army : undefined
  const problem = text.trim().length > SHORT_TEXT ? opponentListProblem(result) : null

  const use = () => {
    if (!army) return
    onUse(afterGame ? army : { ...army, battleReady: ready })
    onClose()
  }
  return (
    <Dialog visible onClose={onClose} testID="paste-list">
      <SheetHeader
        eyebrow={tr('OPPONENT · PASTED LIST')}
        title={tr('Their Army List')}
        caption={
          afterGame
            ? tr(
                'Paste the list they played, as text or a Quorvel code. It stays with this game in your Battle Log and is not added to your lists.',
              )
            : tr(
                'Paste the list as text from the official army app, New Recruit, ListForge, War Organ or an event app. It is used for this battle only and is not added to your lists.',
              )
        }
      />
      <ScrollView
        style={styles.scroll}
        contentContainerStyle={styles.content}
        keyboardShouldPersistTaps="handled"
      >
        <PasteField
          accessibilityLabel={tr('Their Army List')}
          placeholder={tr('Paste their army list here…')}
          value={text}
          onChangeText={setText}
          style={army ? styles.lowText : styles.text}
        />
        {result.kind === 'army' && <ReadArmy {...result} recordedFactionId={afterGame?.factionId} />}
        {army && !afterGame && <BattleReadyRow on={ready} onToggle={() => setReady(!ready)} />}
        {problem && (
          <Text variant="caption" tone="danger">
            {problem}
          </Text>
        )}
      </ScrollView>
      <AccentButton
        fullWidth
        title={afterGame ? tr('Add to This Game') : tr('Use This List')}
        disabled={!army || isReading}
        onPress={use}
      />
    </Dialog>
  )
}

type ReadArmyProps = Extract<OpponentListResult, { kind: 'army' }> & { recordedFactionId?: string }

function ReadArmy({ army, unmatched, surplus = [], leftOut, recordedFactionId }: ReadArmyProps) {
  const colour = Factions[army.faction]?.accent
  const otherFaction = recordedFactionId && recordedFactionId !== army.faction
  const warnings = [
    unmatched.length > 0 && tr('Not recognised and left out: {names}', { names: unmatched.join(', ') }),
    !unmatched.length && leftOutLine(leftOut),
    surplus.length > 0 && tr('Left out: {join}.', { join: surplus.join(', ') }),
    otherFaction &&
      tr('This game was recorded against {faction}.', {
        faction: tg(Factions[recordedFactionId]?.name ?? recordedFactionId),
      }),
  ]
  return (
    <>
      <DataRow label={tr('Army')} value={army.name} />
      <DataRow
        label={tr('Faction')}
        value={tg(army.factionName)}
        valueColor={colour && accentOnPage(colour)}
      />
      <DataRow label={tr('Detachment(s)')} value={army.detachments.map((name) => tg(name)).join(' · ')} />
      <DataRow label={tr('Units')} value={String(army.units.length)} />
      <DataRow label={tr('Points')} value={String(army.points)} />
      {warnings.map(
        (warning) =>
          warning && (
            <Text key={warning} variant="caption" tone="warning">
              {warning}
            </Text>
          ),
      )}
    </>
  )
}

const styles = themedSheet(() => ({
  scroll: { flexShrink: 1, flexGrow: 0 },
  content: { gap: Spacing.two },
  text: { minHeight: 120, maxHeight: 180 },
  lowText: { minHeight: 56, maxHeight: 76 },
}))
