/*
 * Builds the page of one roster, from the id in the route down to its panels. The outer components
 * find the team and hold the two sheet controllers, and an inner one subscribes to the roster and
 * hands its fields to memoised parts. Changes made here go to the store as functions of the
 * current roster and come back through that subscription, so the parts keep no roster data of
 * their own. The sheets are drawn as overlays beside the content, and buttons inside the panels
 * open them through the shared controllers.
 */
import { useLocalSearchParams } from 'expo-router'
import { memo, useDeferredValue } from 'react'
import { View } from 'react-native'
import { tallyOf, tallyText } from '@/battle/tally'
import { joinWithColon, tr } from '@/i18n/tr'
import { LIST_NAME_MAX } from '@/lists/listNames'
import { RosterOrGangActions } from '@/lists/RosterOrGangActions'
import { UnreadableListsNotice } from '@/lists/UnreadableListsNotice'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { AutoSaveField } from '@/ui/AutoSaveField'
import { dayOfTime, prettyDate } from '@/ui/dates'
import { HQFigure } from '@/ui/home/HQFigure'
import { NotFound } from '@/ui/NotFound'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { type SheetController, SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { useOpenTab } from '@/ui/useOpenTab'
import type { KTTeam } from '../../data/records'
import { ktTeam } from '../../data/teams'
import { composition } from '../../lists/composition'
import type { KTRoster } from '../../lists/records'
import { equipmentMax, extraEquipmentRule } from '../../lists/roster'
import { rosters, useKillTeam, useRoster } from '../../lists/rosters'
import { rosterText } from '../../lists/shareCode'
import { RemoveGame } from '../RemoveGame'
import { AddSheet } from './AddSheet'
import { CompositionPanel } from './CompositionPanel'
import { EquipmentPanel } from './EquipmentPanel'
import { OperativeSheet } from './OperativeSheet'
import { OperativesPanel } from './OperativesPanel'
import { TeamRulesPanel } from './TeamRulesPanel'

/**
 * Limits the rows of the games panel, not the tally. With 12 games the panel lists the first 10 of
 * the array, while the Battles figure still counts from all 12.
 */
const GAMES_SHOWN = 10

/** One roster, to be built, checked, shared and taken to battle. */
export function RosterScreen() {
  const { id } = useLocalSearchParams<{ id: string }>()
  // Takes only the team id and the loading flag. The roster itself is read further down, in
  // `PartsNow`.
  const { teamId, loaded } = useKillTeam(({ items, loaded }) => ({
    teamId: items.find((roster) => roster.id === id)?.teamId,
    loaded,
  }))
  // Missing while the rosters load as well as for an unknown id, since both leave `teamId`
  // undefined. `loaded` then decides which of the two texts is shown.
  const team = ktTeam(teamId)
  // Must stay above the early return, because React needs the same hooks in the same order on
  // every render. It therefore also runs for an id whose roster has not been found yet.
  usePageEffect(() => rosters.watch(id), [id])
  if (!team) {
    return (
      <NotFound
        title={tr('Roster')}
        text={loaded ? tr('This roster is not on this device.') : tr('Loading…')}
      />
    )
  }
  // The key remounts the page when the route changes to another roster, so an open sheet or a
  // half-typed field can't carry over to it.
  return <Roster key={id} id={id} team={team} />
}

/** Doesn't subscribe to the roster, so that a change re-renders only the parts and not the page around them. */
function Roster({ id, team }: { id: string; team: KTTeam }) {
  // This sheet needs no subject, so 'all' is the single value it can be opened with.
  const datacards = useSheetController<'all'>()
  // Carries the uid of the operative to show, which the host passes on to `OperativeSheet`.
  const operative = useSheetController<string>()
  return (
    <Screen
      overlays={
        <>
          <SheetHost of={datacards}>
            {(_, isOpen) => <AddSheet visible={isOpen} team={team} rosterId={id} onClose={datacards.close} />}
          </SheetHost>
          <SheetHost of={operative}>
            {(uid, isOpen) => (
              <OperativeSheet
                visible={isOpen}
                uid={uid}
                team={team}
                rosterId={id}
                onClose={operative.close}
              />
            )}
          </SheetHost>
        </>
      }
    >
      <PartsNow id={id} team={team} datacards={datacards} operative={operative} />
    </Screen>
  )
}

/**
 * What both content components need besides the roster. The controllers are created in `Roster`
 * and passed down so that the panels can open sheets which are drawn outside them.
 */
interface PartsProps {
  team: KTTeam
  datacards: SheetController<'all'>
  operative: SheetController<string>
}

/** The content of the page. If a sheet covers it, a change of the roster re-renders the sheet first. */
function PartsNow({ id, ...props }: PartsProps & { id: string }) {
  // May be undefined, in which case the component renders nothing.
  const roster = useRoster(id)
  // After a change React first renders with the previous roster here, then again with the new one
  // at a lower priority.
  const later = useDeferredValue(roster)
  // Either sheet counts as covering the page.
  const isCovered = props.datacards.get().isOpen || props.operative.get().isOpen
  // With a sheet open, the first render after an edit passes the old roster, so the memoised
  // `Parts` can be skipped and the sheet isn't held up. The deferred render then brings the page
  // up to date. With no sheet open the new roster is used at once, so the visible page doesn't
  // lag.
  const shown = isCovered ? later : roster
  return shown && <Parts roster={shown} {...props} />
}

/**
 * Splits the roster into fields, so that a memoised child is skipped when its own fields are
 * unchanged. This relies on edits keeping the untouched arrays and objects, as the spreads in this
 * screen's edits do: a new name leaves `ops` the same array, and `OperativesPanel` sees no change
 * there.
 */
const Parts = memo(function Parts({ roster, team, datacards, operative }: PartsProps & { roster: KTRoster }) {
  useThemeRepaint()
  const { id, name, ops, equipment, choices, games, notes } = roster
  const trouble = useKillTeam((state) => state.trouble)
  // Worked out once for both the figure and the equipment panel, so they show the same limit.
  // Three items with a limit of 4 read "3/4".
  const most = equipmentMax(roster)
  return (
    <>
      <Header title={name} overline={team.name} />
      <UnreadableListsNotice trouble={trouble} />
      <Panel accent>
        <View style={styles.column}>
          <Name id={id} name={name} teamName={team.name} />
          <Figures
            size={composition(team, ops).total}
            equipment={`${equipment.length}/${most}`}
            games={games}
          />
          <Buttons id={id} canStart={ops.length > 0} datacards={datacards} />
        </View>
      </Panel>
      <CompositionPanel team={team} ops={ops} equipment={equipment} />
      <TeamRulesPanel rosterId={id} teamId={team.id} choices={choices} />
      <OperativesPanel team={team} ops={ops} choices={choices} operative={operative} datacards={datacards} />
      <EquipmentPanel
        rosterId={id}
        team={team}
        equipment={equipment}
        most={most}
        more={extraEquipmentRule(roster)}
      />
      {games && <Games id={id} games={games} />}
      <Notes id={id} notes={notes} />
      <Actions id={id} name={name} />
    </>
  )
})

/**
 * Takes nothing but two strings here, so edits to operatives, equipment or notes don't re-render
 * it.
 */
const Header = memo(ScreenHeader)

/**
 * An emptied field is saved as the team's name, which is also the placeholder, so clearing the
 * name doesn't leave the roster nameless.
 */
const Name = memo(function Name({ id, name, teamName }: { id: string; name: string; teamName: string }) {
  useThemeRepaint()
  return (
    <AutoSaveField
      label={tr('Roster Name')}
      placeholder={teamName}
      longest={LIST_NAME_MAX}
      stored={name}
      onSave={(text) => rosters.edit(id, (now) => ({ ...now, name: text || teamName }))}
    />
  )
})

interface FiguresProps extends Pick<KTRoster, 'games'> {
  /** The number of operatives. */
  size: number
  /**
   * Already formatted as taken/limit, for example "3/4". As a string it compares by value, so the
   * memo holds while both numbers stay the same.
   */
  equipment: string
}

const Figures = memo(function Figures({ size, equipment, games }: FiguresProps) {
  useThemeRepaint()
  // `games` is undefined for a roster without any. The Battles figure appears only when the tally
  // counts at least one game.
  const tally = tallyOf(games)
  return (
    <View style={styles.figures}>
      <HQFigure label={tr('Operatives')} value={String(size)} />
      <HQFigure label={tr('Equipment')} value={equipment} />
      {tally.played > 0 && <HQFigure label={tr('Battles')} value={tallyText(tally)} />}
    </View>
  )
})

interface ButtonsProps extends Pick<PartsProps, 'datacards'> {
  id: string
  /**
   * True when the roster has at least one operative. It matters only for starting a battle, not
   * for resuming one.
   */
  canStart: boolean
}

const Buttons = memo(function Buttons({ id, canStart, datacards }: ButtonsProps) {
  useThemeRepaint()
  const openTab = useOpenTab()
  // The roster of the running battle. It may be a different one from this page's.
  const played = useKillTeam((state) => state.played)
  // Falsy when no battle is running. Otherwise it is the button's title, with the other roster's
  // name added if the battle isn't this roster's. It also keeps the button enabled, so a running
  // battle can be resumed even from the page of an empty roster.
  const resume =
    played && (played.id === id ? tr('Resume Battle') : joinWithColon(tr('Resume Battle'), played.name))
  return (
    <View style={rowStyles.buttons}>
      <AccentButton title={tr('Add Operative')} style={rowStyles.half} {...datacards.way('all')} />
      <AccentButton
        variant="outline"
        title={resume ?? tr('Start Battle')}
        style={rowStyles.half}
        disabled={!canStart && !resume}
        onPress={() => {
          // Makes this roster the active one before the battle tab opens. It is skipped while a
          // battle is running, so that the tab opens on that battle instead of switching rosters.
          if (!resume) rosters.setActive(id)
          openTab('/killteam/battle')
        }}
      />
    </View>
  )
})

/**
 * Saving an empty text removes the `notes` key instead of storing an empty string: the old notes
 * are taken out first and put back only if there is new text.
 */
const Notes = memo(function Notes({ id, notes }: Pick<KTRoster, 'id' | 'notes'>) {
  useThemeRepaint()
  return (
    <Panel title={tr('Roster Notes')}>
      <AutoSaveField
        multiline
        label={tr('Roster Notes')}
        placeholder={tr('Tactics, ploys to remember, who does what')}
        stored={notes}
        onSave={(text) => rosters.edit(id, ({ notes: _, ...now }) => (text ? { ...now, notes: text } : now))}
      />
    </Panel>
  )
})

/**
 * The text to share and the battle check are passed as functions, so they read the store when
 * called and not when this was last rendered. Sharing needs the roster to be in the store at that
 * moment.
 */
const Actions = memo(function Actions({ id, name }: Pick<KTRoster, 'id' | 'name'>) {
  useThemeRepaint()
  return (
    <RosterOrGangActions
      name={name}
      eyebrow={tr('KILL TEAM')}
      shareLabel={tr('Share Roster')}
      text={() => rosterText(rosters.get(id)!)}
      deleteLabel={tr('Delete Roster')}
      losses={{
        here: tr('The roster, its operatives and its games are deleted from this device.'),
        everywhere: tr(
          'The roster, its operatives and its games are deleted from this device and from your account.',
        ),
      }}
      isInBattle={() => rosters.isInBattle(id)}
      onDelete={() => rosters.remove(id)}
    />
  )
})

/**
 * `Required` because the panel is rendered only for a roster that has `games`. The score puts our
 * points first, as in "14-9", and a draw gets no colour of its own.
 */
const Games = memo(function Games({ id: rosterId, games }: Required<Pick<KTRoster, 'id' | 'games'>>) {
  useFactionTheme()
  return (
    <Panel title={tr('Games')}>
      <View style={styles.rows}>
        {games.slice(0, GAMES_SHOWN).map((game) => (
          <View key={game.id} style={styles.game}>
            <Text variant="caption" tone="muted" style={styles.date}>
              {prettyDate(dayOfTime(game.at), false)}
            </Text>
            <Text numberOfLines={1} style={styles.opponent}>
              {game.opponent}
            </Text>
            <Text
              variant="stat"
              color={{ win: Palette.success, loss: Palette.danger, draw: undefined }[game.result]}
            >
              {`${game.us}-${game.them}`}
            </Text>
            <RemoveGame rosterId={rosterId} game={game} />
          </View>
        ))}
      </View>
    </Panel>
  )
})

/**
 * The least width of `date` lets the opponents' names line up under each other despite dates of
 * different lengths, and `flex` on `opponent` pushes the score to the right edge.
 */
const styles = themedSheet(() => ({
  column: { gap: Spacing.three },
  rows: { gap: Spacing.two },
  figures: { flexDirection: 'row', gap: Spacing.three },
  game: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  date: { minWidth: 52 },
  opponent: { flex: 1 },
}))
