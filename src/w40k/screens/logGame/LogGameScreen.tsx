/*
 * Shows the form for logging a game and saves it as a battle. The starting form is built from the
 * active list and, if the route names a known tournament, from that tournament; the draft hook
 * then supplies the current form. `gameOf` derives further values from it, and the context hands
 * the form, these values and `change` to the panels. Saving turns the form into a record, drops
 * the draft and leaves the screen.
 */
import { useLocalSearchParams } from 'expo-router'
import { useMemo, useRef } from 'react'
import { DraftNotice } from '@/account/DraftNotice'
import { useGameDraft } from '@/account/useDraft'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Screen } from '@/ui/Screen'
import { ScreenHeader, useGoBack } from '@/ui/ScreenHeader'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { emptyGameForm, gameOf, recordFromForm, withTournament } from '@/w40k/battle/log/gameForm'
import { useTournamentRuns } from '@/w40k/battle/log/useTournamentRuns'
import { useEditionId } from '@/w40k/data/edition'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { DatePanel } from './DatePanel'
import { GamePanel } from './GamePanel'
import { FormatPanel, OpponentPanel, YourArmyPanel } from './PlayersPanels'
import { FirstTurnAndDefenderPanels, ResultPanel, SecondariesPanel } from './ResultPanels'
import { TournamentPanel } from './TournamentPanel'
import { GameFormContext } from './useGameForm'
import { VenueAndOrganizerPanel } from './VenueAndOrganizerPanel'

/** Records a game that was played without the app. */
export function LogGameScreen() {
  // Wait for the lists: the form starts with the active one, which isn't known yet if the page was reloaded.
  const loaded = useRosters((state) => state.loaded)
  // The page is a component of its own, so that its hooks, which build the starting form, first
  // run when the lists are there.
  if (loaded) return <GameFormPage />
  return (
    <Screen>
      <ScreenHeader title={tr('Log Battle')} />
    </Screen>
  )
}

function GameFormPage() {
  const goBack = useGoBack('/battle/log')
  const edition = useEditionId()
  const addBattle = useBattles((state) => state.addBattle)
  const { lists, active } = useRosters((state) => ({ lists: state.allRosters, active: state.activeRoster }))
  // What is needed besides the form. `gameOf` and `recordFromForm` get the same object, so the
  // saved record rests on the same edition and lists as the values on screen.
  const surroundings = useMemo(() => ({ edition, lists }), [edition, lists])
  const { tournament = '', round = '' } = useLocalSearchParams<{ tournament?: string; round?: string }>()
  // Undefined if no run has this id; the form then starts without a tournament.
  const named = useTournamentRuns(({ views }) => views.find(({ run }) => run.id === tournament))
  const first = useMemo(() => {
    const form = emptyGameForm(active ?? undefined)
    return named ? withTournament(form, named, round, lists) : form
  }, [active, named, round, lists])
  // The key contains the tournament and the round, which keeps their drafts apart: tournament `t1`
  // and round `2` give `game t1 2`.
  const draft = useGameDraft(`game ${tournament} ${round}`, first)
  const { form, change } = draft

  const game = gameOf(form, surroundings)
  // A ref rather than state, because it changes at once: a second press before the next render
  // already finds it set and can't add the battle twice.
  const isSaved = useRef(false)
  const save = () => {
    if (isSaved.current) return
    isSaved.current = true
    addBattle(recordFromForm(form, surroundings))
    draft.forget()
    goBack()
  }
  // While the button is disabled, its label tells the player what is still to be chosen.
  const saveLabel = () => {
    if (game.canSave) return tr('Log Battle')
    return game.needsPatrol ? tr('Pick a Combat Patrol list') : tr('Select an army')
  }
  return (
    <GameFormContext value={{ form, game, change }}>
      <Screen>
        <ScreenHeader title={tr('Log Battle')} />
        <DraftNotice of={draft} />
        <DatePanel />
        <FormatPanel />
        <YourArmyPanel />
        <OpponentPanel />
        <GamePanel />
        <ResultPanel />
        <FirstTurnAndDefenderPanels />
        <VenueAndOrganizerPanel />
        <TournamentPanel named={named} />
        {game.format !== 'combat-patrol' && <SecondariesPanel />}
        <AccentButton fullWidth disabled={!game.canSave} title={saveLabel()} onPress={save} />
      </Screen>
    </GameFormContext>
  )
}
