/*
 * Lets the player change a list's points size, format and play mode. The dialog looks the list up
 * by id and shows either a fixed notice for a Combat Patrol or the form. The form edits a local
 * draft, corrects it on each render and works out what it would change, including the errors it
 * would newly cause. Nothing reaches the store until the player confirms.
 */
import { useRouter } from 'expo-router'
import { useMemo, useState } from 'react'
import { ScrollView, View } from 'react-native'
import { tr, trk, trn } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Dialog } from '@/ui/Dialog'
import { DialogButtons } from '@/ui/DialogButtons'
import { GameSizePicker } from '@/ui/GameSizePicker'
import { usePageEffect } from '@/ui/pageOpening'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { ChoiceToggle } from '@/ui/Toggle'
import { rosterEdition } from '@/w40k/data/registry'
import { KOTC, KOTC_TYPE } from '@/w40k/lists/formats/kotc'
import { rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import { defaultDp } from '@/w40k/lists/loadout/points'
import { editionRules } from '@/w40k/lists/playRules'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { battleSizeFor, enhancementCapFor, pointsLimitsFor } from '@/w40k/lists/rules/sizes'
import { kotcFormat } from '../shared/gameFormats'
import { correctedGameSizeDraft, type GameSizeDraft, gameSizeChanges, gameSizeDraftOf } from './gameSizeDraft'
import { PatrolBoxName } from './PatrolBoxName'

interface GameSizeProps {
  roster: Roster
  onClose: () => void
}

interface GameSizeDialogProps {
  /** Id of the list. */
  id: string
  visible: boolean
  onClose: () => void
}

/**
 * `visible` stays with the dialog frame; the rest of the props go to the body, which reads the
 * list itself.
 */
export function GameSizeDialog({ visible, ...props }: GameSizeDialogProps) {
  return (
    <Dialog visible={visible} onClose={props.onClose}>
      <SheetHeader eyebrow={tr('LIST')} title={tr('Game Size')} />
      <GameSize {...props} />
    </Dialog>
  )
}

function GameSize({ id, onClose }: Omit<GameSizeDialogProps, 'visible'>) {
  const roster = useRosters((state) => state.getRoster(id))
  // The id may no longer match a list, and then the dialog has no body.
  if (!roster) return null
  const box = rosterPatrol(roster)
  return box ? (
    <PatrolSize name={box.name} onClose={onClose} />
  ) : (
    <GameSizeForm roster={roster} onClose={onClose} />
  )
}

/** Dialog for a Combat Patrol, whose size can't be changed. */
function PatrolSize({ name, onClose }: { name: string; onClose: () => void }) {
  const router = useRouter()
  return (
    <>
      <PatrolBoxName name={name} />
      <Text variant="caption" tone="muted">
        {tr('Start a new list to play another size.')}
      </Text>
      <DialogButtons
        title={tr('New List')}
        onPress={() => {
          // Closes first, so that this dialog isn't still open over the new-list page.
          onClose()
          router.push('/roster/new')
        }}
        onCancel={onClose}
      />
    </>
  )
}

const PLAY_MODES = [
  { value: 'matched', label: trk('Matched Play') },
  { value: 'open', label: trk('Open Play') },
] as const

/**
 * Describes the draft and not the saved list, so the caption follows each change at once. Only the
 * edition is taken from the roster.
 */
function sizeCaption(roster: Roster, { points, gameType }: GameSizeDraft): string {
  const edition = rosterEdition(roster)
  // This format has its own fixed size and name, so the draft's points are ignored here.
  if (gameType === KOTC_TYPE) {
    return tr('{name} · {points} pts · one Detachment', { name: tr(KOTC.name), points: KOTC.points })
  }
  const name = tr(battleSizeFor(points, edition).name)
  const cap = enhancementCapFor(points, edition)
  // Some editions don't show DP, so their caption leaves it out and words the cap as "up to".
  if (!editionRules(edition).detachments.showDp) {
    return tr('{name} · {v}', { name, v: trn(cap, 'up to {n} Enhancement', 'up to {n} Enhancements') })
  }
  // A cap of 0 gets its own wording. A cap of 1 reads "1 Enhancement/Upgrade choice" and a cap of
  // 3 "3 Enhancement/Upgrade choices".
  const v = cap
    ? trn(cap, '{n} Enhancement/Upgrade choice', '{n} Enhancement/Upgrade choices')
    : tr('no Enhancements')
  return tr('{name} · {dp} DP · {v}', { name, dp: defaultDp(points), v })
}

/**
 * Milliseconds without a change before a value counts as settled.
 */
const SETTLE_MS = 400

/** Follows the value once it has settled, so that the dialog's height doesn't change with each digit of a size. */
function useDebounced<T>(value: T): T {
  const [settled, setSettled] = useState(value)
  usePageEffect(() => {
    // Each new value cancels the previous timer. If 1, 15 and 150 are typed 200 ms apart, only 150
    // is passed on, 400 ms after the last digit. The first value is the initial state, so it needs
    // no wait.
    const timer = setTimeout(() => setSettled(value), SETTLE_MS)
    return () => clearTimeout(timer)
  }, [value])
  return settled
}

/** Mounted each time the dialog opens, so that it starts from the list's current size. */
function GameSizeForm({ roster, onClose }: GameSizeProps) {
  const { accent } = useFactionTheme().faction
  const { setPointsLimit, setOpenPlay } = useRosters((state) => ({
    setPointsLimit: state.setPointsLimit,
    setOpenPlay: state.setOpenPlay,
  }))
  const [picked, setPicked] = useState(() => gameSizeDraftOf(roster))
  // Merges into the latest state, so two changes in a row don't overwrite each other's fields.
  const change = (fields: Partial<GameSizeDraft>) => setPicked((now) => ({ ...now, ...fields }))
  // The correction is worked out from `picked` each time and never written back, so the player's
  // raw choice survives. Everything below, saving included, must use `draft` and not `picked`.
  const draft = correctedGameSizeDraft(roster, picked)
  const { points, gameType, openPlay } = draft
  const edition = rosterEdition(roster)
  const kotc = gameType === KOTC_TYPE
  // The memo depends on the single fields and not on `draft`, which may be a new object on each
  // render. The result must keep its identity while nothing changes: otherwise `useDebounced`
  // would restart its timer on each render, and each settled value would cause another one.
  // `points` and `kotc` travel along so that the error heading names the same draft as the errors
  // below it.
  const changes = useMemo(
    () => ({ points, kotc, ...gameSizeChanges(roster, { points, gameType, openPlay }) }),
    [roster, points, kotc, gameType, openPlay],
  )
  // Used only for the error box. The button and `save` use `changes`, so a quick press acts on the
  // current draft and not on one from 400 ms ago.
  const told = useDebounced(changes)

  const save = () => {
    // An unchanged size counts as done without a store call, so a change of play mode alone still
    // goes through. If the store refuses the size, the play mode is left alone too, and the dialog
    // closes in either case.
    const done = !changes.size || setPointsLimit(roster.id, points, gameType)
    if (done && changes.openPlay) setOpenPlay(roster.id, openPlay)
    onClose()
  }

  return (
    <>
      <ScrollView
        style={styles.body}
        contentContainerStyle={styles.content}
        keyboardShouldPersistTaps="handled"
      >
        <GameSizePicker
          accent={accent}
          value={points}
          onChange={(next) => change({ points: next })}
          sizes={pointsLimitsFor(edition)}
          formats={edition === KOTC.edition ? [kotcFormat()] : []}
          gameType={gameType}
          onGameType={(next) => change({ gameType: next })}
        />
        <Text variant="caption" tone="secondary" testID="size-caption">
          {sizeCaption(roster, draft)}
        </Text>
        {!kotc && (
          <View style={styles.play}>
            <ChoiceToggle
              options={PLAY_MODES}
              value={openPlay ? 'open' : 'matched'}
              onChange={(mode) => change({ openPlay: mode === 'open' })}
            />
            <Text variant="caption" tone="muted">
              {openPlay
                ? tr(
                    'Nothing stops a pick. Whatever breaks a list rule shows as a warning, for a friendly game.',
                  )
                : tr('Every list rule holds.')}
            </Text>
          </View>
        )}
        {told.newErrors.length > 0 && (
          <View style={styles.errors} testID="new-errors">
            <Text variant="label" tone="danger">
              {told.kotc
                ? tr('IN KING OF THE COLOSSEUM THIS LIST WOULD BE ILLEGAL')
                : tr('AT {draftLimit} PTS THIS LIST WOULD BE ILLEGAL', { draftLimit: told.points })}
            </Text>
            {told.newErrors.map(({ id, message }) => (
              <Text key={id} variant="caption" tone="secondary">
                {message}
              </Text>
            ))}
            <Text variant="caption" tone="muted">
              {tr('Nothing is removed. Trim the list and the warnings clear.')}
            </Text>
          </View>
        )}
      </ScrollView>
      <DialogButtons
        title={tr('Set Game Size')}
        disabled={!changes.size && !changes.openPlay}
        onPress={save}
        onCancel={onClose}
      />
    </>
  )
}

const styles = themedSheet(() => ({
  body: { flexShrink: 1, flexGrow: 0 },
  content: { gap: Spacing.three },
  play: { gap: Spacing.two },
  errors: { gap: Spacing.one + 2 },
}))
