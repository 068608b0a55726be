/*
 * Draws the campaign section of a Crusade event. campaignView turns the event, its players and
 * pairings into one view, and the standings, the phase controls and the list of forces are all
 * drawn from it. Changes go back through run from useEventAction, around service calls that store
 * an alliance, a chosen force or a closed phase. While such a call is busy the chips and the phase
 * button are disabled, and a problem it reports appears in the danger notice.
 */
import { useMemo } from 'react'
import { View } from 'react-native'
import { useQuery } from '@/community/useQuery'
import {
  type CampaignForce,
  type CampaignView,
  campaignView,
  closePhase,
  highestUnitXp,
  STRATEGIC_POINTS,
  withPhaseClosed,
} from '@/events/campaign'
import type { EventPlayer } from '@/events/records'
import { updatePlayer } from '@/events/service/entries'
import { updateEvent } from '@/events/service/organizing'
import { campaignsAvailable } from '@/events/service/reads'
import { tg } from '@/i18n/content'
import { tr, trc, trn } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { confirm } from '@/ui/confirm'
import { FormPanel } from '@/ui/FormPanel'
import { Labelled } from '@/ui/Labelled'
import { Notice } from '@/ui/Notice'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { armyFieldsOf } from './armyFieldsOf'
import { ColourBar } from './ColourBar'
import { useEvent, useEventAction } from './EventProvider'
import { type EventList, useEventGameAdapter } from './game'
import { LockNotice } from './LockNotice'

/** A Crusade event's campaign: its alliances, its phases and the forces that fight in it. */
export function CampaignPanels() {
  // The kind is checked in this wrapper because Campaign calls hooks, which can't be skipped
  // conditionally. This way its query and its view are not set up at all for other kinds of event.
  return useEvent().event.kind === 'crusade' ? <Campaign /> : null
}

function Campaign() {
  const { event, players, pairings, me, runs } = useEvent()
  // Recomputed only when one of the three inputs is a new object. A render caused by busy or
  // problem alone reuses the last view.
  const view = useMemo(() => campaignView(event, players, pairings), [event, players, pairings])
  const { cfg, phase, over, rows, leading, winner, forces } = view
  // Wraps the plain answer in the data and error pair that a query returns. The value has three
  // cases: until an answer is there, the phase button is disabled and the force picker hidden
  // without explanation; only an explicit false shows the "not available yet" caption.
  const available = useQuery('', async () => ({ data: await campaignsAvailable(), error: null })).data
  const { busy, problem, run } = useEventAction()
  const snapshotOf = useEventGameAdapter().useSnapshots()
  // Serves both the player's own choice and the organizer's list, so the entry to change is passed
  // in and not taken from me.
  const setAlliance = (entry: EventPlayer, alliance: string) =>
    void run(() => updatePlayer(entry.id, { alliance }))
  // Builds the radio chips for one entry. It is a plain function, not a component, so it can close
  // over cfg and busy. If the entry's alliance matches none of the configured names, no chip is
  // on.
  const alliances = (entry: EventPlayer) => (
    <View accessibilityRole="radiogroup" accessibilityLabel={entry.name} style={rowStyles.pills}>
      {cfg.alliances.map((alliance) => (
        <Chip
          key={alliance}
          small
          role="radio"
          label={alliance}
          on={entry.alliance === alliance}
          disabled={busy}
          onPress={() => setAlliance(entry, alliance)}
        />
      ))}
    </View>
  )
  // Leaves dropped players out of the organizer's list only. campaignView still receives them all
  // and decides for itself who counts in the standings.
  const active = players.filter(({ dropped }) => !dropped)
  return (
    <>
      <FormPanel title={tr('Campaign')} headerRight={over ? tr('Over') : tr('Phase {n} of 3', { n: phase })}>
        <Text variant="bodySm" tone="muted">
          {tr('Each game scores Campaign points for its alliance by size and result.')}
        </Text>
        {rows.map((row, at) => (
          <AllianceRow
            key={row.alliance}
            place={at + 1}
            row={row}
            leads={!over && row.alliance === leading}
            won={row.alliance === winner}
          />
        ))}
        {cfg.phases.length > 0 && (
          <Text variant="caption" tone="muted">
            {cfg.phases
              .map(({ phase: n, victor }) =>
                victor
                  ? tr('Phase {n}: {alliance}', { n, alliance: victor })
                  : tr('Phase {n}: no victor', { n }),
              )
              .join(' · ')}
          </Text>
        )}
        {runs && !over && (
          <AccentButton
            fullWidth
            variant="outline"
            title={tr('End Phase {n}', { n: phase })}
            disabled={busy || !available}
            onPress={() =>
              askToEnd(view, () => {
                // Runs only once the dialog is confirmed, so the timestamp is the moment of
                // confirming. The rows and pairings are those of the render in which the button
                // was pressed.
                const closed = closePhase(cfg, rows, pairings, new Date().toISOString())
                // The closed phase is merged into event.campaign, and the result is sent as the
                // new value of the whole campaign field.
                void run(() => updateEvent(event.id, { campaign: withPhaseClosed(event.campaign, closed) }))
              })
            }
          />
        )}
        {available === false && (
          <Text variant="caption" tone="muted">
            {tr('Campaign phases and forces are not available yet.')}
          </Text>
        )}
        <Notice tone="danger" text={problem} />
        {me && (
          <Labelled tone="muted" label={tr('YOUR ALLIANCE')}>
            {alliances(me)}
          </Labelled>
        )}
        {me && available && (
          <MyForce
            me={me}
            busy={busy}
            onChoose={(list) =>
              void run(async () => {
                // The snapshot has to come first, because its data is what gets stored with the
                // entry.
                const force = await snapshotOf(list.id)
                // Handing the failed result to run ends the action here, so updatePlayer is not
                // called and the entry keeps its former force.
                if (force.error !== null) return force
                // The list's army fields and the snapshot go into one update, so that the entry
                // can't end up describing two different lists.
                return updatePlayer(me.id, { ...armyFieldsOf(list), crusade: force.data })
              })
            }
          />
        )}
        {runs && active.length > 0 && (
          <Labelled tone="muted" label={tr('ALLIANCES')}>
            {active.map((entry) => (
              <View key={entry.id} style={styles.entry}>
                <Text variant="bodySm">{entry.name}</Text>
                {alliances(entry)}
              </View>
            ))}
          </Labelled>
        )}
      </FormPanel>
      {forces.length > 0 && (
        <FormPanel title={tr('Crusade Forces')}>
          {forces.map((each) => (
            <ForceRow key={each.player.id} {...each} />
          ))}
          <Text variant="caption" tone="muted">
            {tr('Crusade points as of each force’s last battle.')}
          </Text>
        </FormPanel>
      )}
    </>
  )
}

/**
 * Ending a phase resets the campaign points, so the outcome is spelled out before end is called.
 * Without a leading alliance the message says that there is no victor. Phases count from 1 and the
 * array from 0: phase 2 shows STRATEGIC_POINTS[1]. Cancel has no handler and changes nothing.
 */
function askToEnd({ phase, leading }: CampaignView, end: () => void): void {
  confirm({
    eyebrow: tr('CAMPAIGN'),
    title: tr('End Phase {n}?', { n: phase }),
    message: leading
      ? tr(
          '{alliance} wins the phase and takes {points} Strategic points. Campaign points start again from zero.',
          { alliance: leading, points: STRATEGIC_POINTS[phase - 1] },
        )
      : tr('No alliance leads outright, so the phase has no victor. Campaign points start again from zero.'),
    buttons: [
      { text: tr('Cancel'), style: 'cancel' },
      { text: trc('verb', 'End Phase'), onPress: end },
    ],
  })
}

/**
 * The parent works out these flags, so a row needs no knowledge of the other alliances.
 */
interface AllianceRowProps {
  /**
   * Position in the sorted rows plus one. Alliances that are level still get different numbers.
   */
  place: number
  row: CampaignView['rows'][number]
  /**
   * False as soon as the campaign is over, which removes the accent border and the "Leading" mark.
   */
  leads: boolean
  won: boolean
}

function AllianceRow({ place, row, leads, won }: AllianceRowProps) {
  const { accent } = useFactionTheme().faction
  const { alliance, points, wins, games, players, strategic } = row
  // Winning takes precedence over leading. With neither, mark is false and filter(Boolean) drops
  // it, leaving the alliance's name without a trailing separator.
  const mark = won ? tr('Campaign Winner') : leads && tr('Leading')
  return (
    <View style={[styles.alliance, leads && { borderColor: accent }]}>
      <Text variant="mono" tone="muted" style={styles.place}>
        {place}
      </Text>
      <View style={rowStyles.name}>
        <Text variant="subheading">{[alliance, mark].filter(Boolean).join(' · ')}</Text>
        <Text variant="caption" tone="muted">
          {tr('{points} campaign pts · {wins} won of {games}', { points, wins, games })}
          {` · ${trn(players, '{n} player', '{n} players')}`}
        </Text>
      </View>
      <Text variant="stat" tone="accent">
        {strategic}
      </Text>
    </View>
  )
}

interface MyForceProps {
  me: EventPlayer
  busy: boolean
  onChoose: (list: EventList) => void
}

/**
 * Shows which list the entry's stored snapshot came from by comparing rosterId. Before a first
 * choice there is no snapshot, so no chip is on. LockNotice appears only while the entry has no
 * army name.
 */
function MyForce({ me, busy, onChoose }: MyForceProps) {
  const lists = useEventGameAdapter().useCrusadeForces()
  // With no Crusade forces to offer, a hint takes the place of an empty radio group.
  if (!lists.length)
    return (
      <Text variant="caption" tone="muted">
        {tr('Start a Crusade from the HQ to bring a force into the campaign.')}
      </Text>
    )
  return (
    <Labelled tone="muted" label={tr('YOUR FORCE')}>
      <View accessibilityRole="radiogroup" style={rowStyles.pills}>
        {lists.map((list) => (
          <Chip
            key={list.id}
            small
            role="radio"
            label={tg(list.name)}
            on={list.id === me.crusade?.rosterId}
            disabled={busy}
            onPress={() => onChoose(list)}
          />
        ))}
      </View>
      {me.armyName === undefined && <LockNotice />}
    </Labelled>
  )
}

function ForceRow({ player, force }: CampaignForce) {
  const { faction: current } = useFactionTheme()
  const { rankAt } = useEventGameAdapter()
  // The lookup can miss for an id that the table doesn't hold. The row then uses the current
  // theme's accent and prints the raw id as the faction's name.
  const faction = Factions[force.factionId]
  const accent = faction?.accent ?? current.accent
  const { supplyUsed: used, supplyLimit: limit, battles, wins: w, draws: d, losses: l, units } = force
  // Counts units, not honours: units with 2, 0 and 1 honours give 2.
  const honoured = units.filter(({ honours }) => honours > 0).length
  // The short names match the placeholders. Three wins, one draw and one loss in 5 battles read "5
  // battles (3-1-1)".
  const facts = [
    tr('Supply {used} / {limit}', { used, limit }),
    trn(battles, '{n} battle ({w}-{d}-{l})', '{n} battles ({w}-{d}-{l})', { w, d, l }),
    trn(units.length, '{n} unit', '{n} units'),
  ]
  // The rank is that of the single unit with the most experience, not an average over the force.
  const best = [
    trn(honoured, '{n} unit with honours', '{n} units with honours'),
    tr('Best rank {rank}', { rank: tg(rankAt(highestUnitXp(force))) }),
  ]
  return (
    <View style={rowStyles.row}>
      <ColourBar accent={accent} />
      <View style={rowStyles.name}>
        <Text variant="subheading">{tg(force.name)}</Text>
        <Text variant="caption" tone="secondary">
          {[player.name, player.alliance, tg(faction?.name ?? force.factionId)].filter(Boolean).join(' · ')}
        </Text>
        <Text variant="caption" tone="muted">
          {facts.join(' · ')}
        </Text>
        <Text variant="caption" tone="muted">
          {best.join(' · ')}
        </Text>
      </View>
      <Text variant="stat" color={accentOnPage(accent)}>
        {force.crusadePoints}
      </Text>
    </View>
  )
}

/**
 * Each alliance row has a transparent border of width 1, so colouring it for the leader doesn't
 * shift the layout.
 */
const styles = themedSheet(() => ({
  alliance: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    padding: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: 'transparent',
  },
  place: { minWidth: 12 },
  entry: { gap: Spacing.one },
}))
