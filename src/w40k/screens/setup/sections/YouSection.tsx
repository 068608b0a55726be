/*
 * Shows the player's own side of the setup: name, army list, what the list contains and what it
 * still lacks. The list comes from the shared setup and is passed down to the smaller parts, most
 * of which appear only once a list is chosen. Changes made here go to different places: the Battle
 * Ready mark is saved to the roster store, while gaps in the list are solved by opening the list
 * editor.
 */
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Factions, listAccentOf } from '@/theme/factionThemes'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { accentOnPage } from '@/theme/tokens'
import { DataRow } from '@/ui/DataRow'
import { FieldButton } from '@/ui/FieldButton'
import { LinkButton } from '@/ui/LinkButton'
import { Panel } from '@/ui/Panel'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { useWayToPage } from '@/ui/wayTo'
import { PATROL_SETUP_LINES } from '@/w40k/battle/rules/formats/patrolBattle'
import { missingListDetails } from '@/w40k/battle/setup/readiness'
import { playedGameType, playRulesOfSetup } from '@/w40k/battle/setup/setup'
import { isBattleReady } from '@/w40k/data/missions'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { MyArmySheetButton } from '../../army/ArmySheetButton'
import { BattleReadyRow } from '../../shared/BattleReadyRow'
import { LegalityNote } from '../LegalityNote'
import { PartnerBlock } from '../PartnerBlock'
import { MyListPicker } from '../pickers/ListPickers'
import { RequiredNote } from '../RequiredNote'
import { useSetup } from '../SetupProvider'
import { useSideColours } from '../SideColours'
import { sectionStyle } from './sectionStyle'

/** The player's own army. */
export function YouSection() {
  useThemeRepaint()
  const wayTo = useWayToPage()
  const { profile } = useAuth()
  // The disposition row needs two things: a game type other than Combat Patrol and rules that use
  // mission cards. If either fails, the row is left out altogether and not shown as blank.
  const { list, forPatrol, hasDisposition, doubles } = useSetup((setup) => ({
    list: setup.list,
    hasDisposition: playedGameType(setup) !== 'combat-patrol' && playRulesOfSetup(setup).missionCards,
    forPatrol: playedGameType(setup) === 'combat-patrol',
    doubles: setup.choices.doubles,
  }))
  // Without a list this stays empty, and the rows below then pass no colour. The faction name is
  // looked up by its id, with the name stored in the list as a fallback for an id that Factions
  // doesn't have.
  const colour = list && listAccentOf(list)
  return (
    <Panel title={tr('You')}>
      <View style={sectionStyle}>
        <DataRow
          label={tr('Display Name')}
          value={profile?.displayName ?? undefined}
          none={tr('Set one in Account')}
          right={
            !profile?.displayName && <LinkButton small label={tr('Go to Account')} {...wayTo('/account')} />
          }
        />
        <ListField list={list} forPatrol={forPatrol} />
        <DataRow
          label={tr('Faction')}
          value={list && tg(Factions[list.factionId]?.name ?? list.factionName)}
          valueColor={colour && accentOnPage(colour)}
        />
        <DataRow
          label={tr('Detachment(s)')}
          value={list?.detachmentNames.map((name) => tg(name)).join(' · ')}
        />
        {hasDisposition && (
          <DataRow label={tr('Disposition')} value={list?.disposition && tg(list.disposition)} />
        )}
        {list && <ListNotes list={list} forPatrol={forPatrol} />}
        {list && <MyBattleReady list={list} />}
        {doubles && <PartnerBlock side="me" />}
        {list && <LegalityNote side="me" />}
        {list && list.units.length > 0 && <MyArmy list={list} />}
      </View>
    </Panel>
  )
}

interface ListProps {
  list: Roster
  forPatrol: boolean
}

/**
 * The props are partial because this field is also shown before a list is chosen; it is then the
 * way to pick the first one.
 */
function ListField({ list, forPatrol }: Partial<ListProps>) {
  useThemeRepaint()
  const picker = useSheetController<'mine'>()
  // Only lists that fit the game type count. With three saved lists and no Combat Patrol among
  // them, a patrol setup still says that there are none yet, whereas any other game type offers
  // the selection without that note.
  const hasLists = useRosters(({ allRosters: all }) => (forPatrol ? all.some(isPatrol) : all.length > 0))
  const none = forPatrol ? tr('No Combat Patrol lists yet.') : tr('No lists saved yet')
  const colour = list && listAccentOf(list)
  return (
    <>
      <FieldButton
        label={list ? tg(list.name) : forPatrol ? tr('Pick a Combat Patrol list') : tr('Select a list')}
        sub={list ? tr('Tap to change army') : hasLists ? undefined : none}
        accentColor={colour && accentOnPage(colour)}
        placeholder={!list}
        {...picker.way('mine')}
      />
      <SheetHost of={picker}>
        {(_, isOpen) => <MyListPicker visible={isOpen} onClose={picker.close} />}
      </SheetHost>
    </>
  )
}

/** Says what is missing in the list itself. */
function ListNotes({ list, forPatrol }: ListProps) {
  // The notes are independent, so one list can show all three at once.
  const wayTo = useWayToPage()
  // Each missing detail is translated by itself and then joined, so two entries x and y read "x
  // and y", and three read "x and y and z".
  const lacks = useSetup(missingListDetails)
  // These link props go to the two notes that can be settled by editing the list. The patrol note
  // gets none, as the list itself is of the wrong kind there and another has to be picked.
  const editor = wayTo('roster/[id]', { id: list.id })
  return (
    <>
      {forPatrol && !isPatrol(list) && <RequiredNote text={tr(PATROL_SETUP_LINES.needsPatrol)} />}
      {lacks.length > 0 && (
        <RequiredNote
          text={tr('Required: set your {join} in this list. Tap to open it.', {
            join: lacks.map((word) => tr(word)).join(tr(' and ')),
          })}
          {...editor}
        />
      )}
      {!list.units.length && (
        <RequiredNote
          text={tr('Required: this list has no units yet. Tap to open it and add some.')}
          {...editor}
        />
      )}
    </>
  )
}

/** Whether the player's army is Battle Ready. Stored with the list, so that it also applies to later battles. */
function MyBattleReady({ list }: { list: Roster }) {
  const { accent } = useSideColours().me
  const setBattleReady = useRosters((state) => state.setBattleReady)
  // The stored value is first turned into a plain yes or no, and the toggle saves the opposite
  // under the list's id.
  const ready = isBattleReady(list.battleReady)
  return <BattleReadyRow on={ready} accent={accent} onToggle={() => setBattleReady(list.id, !ready)} />
}

/**
 * Rendered only for a list with units; an empty list gets a note with a link to the editor
 * instead. The player's name falls back to a general title, so the sheet has a heading without a
 * profile too.
 */
function MyArmy({ list }: { list: Roster }) {
  const { me } = useSideColours()
  const { profile } = useAuth()
  return <MyArmySheetButton list={list} colours={me} playerName={profile?.displayName || tr('Your Army')} />
}
