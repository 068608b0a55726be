import { useRef } from 'react'
import { View } from 'react-native'
import { DraftNotice } from '@/account/DraftNotice'
import { useGameDraft } from '@/account/useDraft'
import type { GameResult } from '@/basics/gameResult'
import { newId } from '@/basics/ids'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { RosterOrGangPicker } from '@/lists/RosterOrGangPicker'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader, useGoBack } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { factionName } from '../data/factions'
import { logGame, NAME_MAX } from '../lists/gang'
import { gangs, useNecromunda } from '../lists/gangs'
import type { NecroGang } from '../lists/records'
import { type Funds, FundsRows, ResultPills } from './GameParts'
import { OpponentFields } from './OpponentFields'

/** Adds a battle that was fought without the tracker to a gang's log. */
export function LogScreen() {
  const { items, active, loaded } = useNecromunda((state) => ({
    items: state.items,
    active: state.active,
    loaded: state.loaded,
  }))
  return (
    <Screen>
      <ScreenHeader title={tr('Log a Game')} overline={tr('Necromunda')} />
      {active ? (
        <Game items={items} active={active} />
      ) : (
        <Panel accent>
          <Text>
            {loaded ? tr('Found a gang first: a logged battle is written into its log.') : tr('Loading…')}
          </Text>
        </Panel>
      )}
    </Screen>
  )
}

interface GameForm {
  gangId: string
  opponent: string
  scenario: string
  result?: GameResult
  funds: Funds
}

const UNPLAYED = { opponent: '', scenario: '', funds: { credits: 0, reputation: 0 } }

function Game({ items, active }: { items: readonly NecroGang[]; active: NecroGang }) {
  const goBack = useGoBack()
  // The same id for the whole visit, so that a second press doesn't log the game twice.
  const id = useRef(newId('ev'))
  const draft = useGameDraft<GameForm>('necromunda game', { ...UNPLAYED, gangId: active.id })
  const { change } = draft
  const { opponent, scenario, result, funds } = draft.form
  const gang = items.find(({ id }) => id === draft.form.gangId) ?? active
  usePageEffect(() => gangs.watch(gang.id), [gang.id])

  const save = () => {
    if (!result) return
    const game = { opponent: opponent.trim() || tr('Opponent'), scenario, result, ...funds }
    const entry = { id: id.current, at: new Date().toISOString() }
    gangs.edit(gang.id, (now) => logGame(now, game, entry))
    draft.forget()
    goBack()
  }
  return (
    <>
      <DraftNotice of={draft} />
      <RosterOrGangPicker
        accent
        title={tr('Gang')}
        items={items}
        captionOf={({ factionId }) => tr(factionName(factionId))}
        chosen={gang}
        onChoose={(picked) => change({ gangId: picked })}
      />
      <Panel title={tr('Opponent')}>
        <View style={rowStyles.roomy}>
          <OpponentFields
            opponent={opponent}
            scenario={scenario}
            onOpponent={(text) => change({ opponent: cutText(text, NAME_MAX) })}
            onScenario={(text) => change({ scenario: cutText(text, NAME_MAX) })}
          />
        </View>
      </Panel>
      <Panel title={tr('Result')}>
        <View style={rowStyles.roomy}>
          <ResultPills result={result} onChange={(next) => change({ result: next })} />
          <FundsRows
            funds={funds}
            onChange={(next) => change((form) => ({ ...form, funds: next(form.funds) }))}
          />
          <Text variant="caption" tone="muted">
            {tr('XP, injuries and advances go on each fighter’s own page.')}
          </Text>
        </View>
      </Panel>
      <AccentButton fullWidth title={tr('Save to Gang')} disabled={!result} onPress={save} />
    </>
  )
}
