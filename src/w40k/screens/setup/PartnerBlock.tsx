/*
 * Sets up the second army of a side and the choices that belong to the pair as a whole. The
 * partner's army can be scanned, filled in by hand or taken from a friend, and each way replaces
 * the whole army in the setup. PartnerBlock reads the armies of the side and passes them on as
 * `pair`, from which the force kind, the possible warlords and the muster issues are worked out.
 * The team disposition and the muster issues appear for the player's own side only.
 */
import { useMemo } from 'react'
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { accentOnPage, Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { DataRow } from '@/ui/DataRow'
import { FieldButton } from '@/ui/FieldButton'
import { Icon, type IconName } from '@/ui/Icon'
import { Labelled } from '@/ui/Labelled'
import { SectionLabel } from '@/ui/SectionLabel'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { FORCE_KIND_LABEL, FORCE_KIND_NOTE, forceKind } from '@/w40k/battle/rules/formats/doubles'
import { myDisposition, myDispositionChoices } from '@/w40k/battle/setup/missions'
import {
  armiesOfSide,
  chosenWarlord,
  isSameUnit,
  musterIssues,
  teamWarlord,
  warlordName,
  warlordOptions,
  warlordOwner,
} from '@/w40k/battle/setup/pairs'
import { playRulesOfSetup } from '@/w40k/battle/setup/setup'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { SharedArmySheetButton } from '../army/ArmySheetButton'
import { ClearButton } from './ClearButton'
import { FriendButton, FriendSheet } from './FriendSheet'
import { ManualArmySheet } from './ManualArmySheet'
import { TeamDispositionPicker, TeamWarlordPicker } from './pickers/PairPickers'
import { useRoomSheet } from './room/RoomProvider'
import { useChangeSetup, useSetup } from './SetupProvider'
import { useSideColours } from './SideColours'

/** The second army of a side, and the choices that the two partners share. */
export function PartnerBlock({ side }: { side: Side }) {
  const { accent } = useSideColours()[side]
  const pair = useSetup((setup) => armiesOfSide(setup, side))
  // `linked` matters only for the opponent: in a linked battle their warlord picker is left out,
  // while the player's own side keeps it.
  const { partner, linked } = useSetup(({ choices }) => ({
    partner: side === 'me' ? choices.myPartnerArmy : choices.opponentPartnerArmy,
    linked: choices.linkedCode !== undefined,
  }))
  // A "single" force gets neither label nor note. "unified" is shown in the colour of the side,
  // and other kinds in the warning colour.
  const kind = forceKind(pair)
  return (
    <View style={styles.block}>
      <View style={styles.head}>
        <SectionLabel tone="muted">{tr('PARTNER')}</SectionLabel>
        {kind !== 'single' && (
          <Text variant="label" color={kind === 'unified' ? accent : Palette.warning}>
            {tr(FORCE_KIND_LABEL[kind]).toUpperCase()}
          </Text>
        )}
      </View>
      <Partner side={side} army={partner} />
      {kind !== 'single' && (
        <Text variant="caption" tone="muted">
          {tr(FORCE_KIND_NOTE[kind])}
        </Text>
      )}
      {side === 'me' && <TeamDisposition />}
      {!(linked && side === 'opponent') && <TeamWarlord side={side} pair={pair} />}
      {side === 'me' && <MusterIssues pair={pair} />}
    </View>
  )
}

/**
 * Shows the partner's army and the ways to put one in. The detail rows stay in place without an
 * army, with no values, while the player and army names appear only once there is one. Points of 0
 * count as not known and are left blank.
 */
function Partner({ side, army }: { side: Side; army?: SharedArmy }) {
  const sides = useSideColours()
  const change = useChangeSetup()
  const hasDisposition = useSetup((setup) => playRulesOfSetup(setup).missionCards)
  const theme = army && Factions[army.faction]
  // An army whose faction isn't in Factions has no theme. It then takes the colours of the side,
  // and the faction row uses the army's own `factionName`.
  const colours = theme ? { accent: theme.accent, bright: theme.accentBright } : sides[side]
  // Opened with the partner's name, which is empty if it isn't known yet.
  const form = useSheetController<string>()
  // Using just a friend's name doesn't store anything yet. It opens the manual form with that name
  // filled in, and the partner is set when that form is saved.
  const friends = useSheetController<'friends'>()
  // Without an argument this stores undefined, which is how the clear button removes the partner.
  // It also serves as `onList` of FriendSheet. That call passes a source record as second
  // argument, which is dropped here, so only the army is stored for a partner.
  const put = (partner?: SharedArmy) =>
    change(side === 'me' ? { myPartnerArmy: partner } : { opponentPartnerArmy: partner })
  const { open } = useRoomSheet()
  // The scan sheet comes from the room provider and not from this block, so it has to be told
  // which field the army is for. This must name the same field that `put` writes for the side.
  const target = side === 'me' ? 'myPartnerArmy' : 'opponentPartnerArmy'
  const title = side === 'me' ? tr('Your Partner') : tr('Their Partner')
  const armyButton = (icon: IconName, name: string, way: PressHandlers) => (
    <AccentButton
      variant="outline"
      accentColor={colours.bright}
      left={<Icon name={icon} size={16} color={colours.bright} />}
      title={name}
      {...way}
      style={styles.way}
    />
  )
  // Units decide the wording of the two buttons. An army with units gives "Re-scan QR" and "Fill
  // In", one without units gives "Scan QR" and "Edit Details", and no army gives "Scan QR" and
  // "Fill In". The form button passes an empty name, so the form keeps the name of an army that is
  // already there.
  return (
    <>
      <View style={styles.ways}>
        {armyButton('qr', army?.units.length ? tr('Re-scan QR') : tr('Scan QR'), {
          onPress: () => open({ kind: 'scan', target }),
        })}
        {armyButton('edit', army && !army.units.length ? tr('Edit Details') : tr('Fill In'), form.way(''))}
      </View>
      <FriendButton accent={colours.bright} {...friends.way('friends')} />
      {!army && (
        <Text variant="caption" tone="muted">
          {tr('Scan their QR from their Quorvel app, or fill them in by hand.')}
        </Text>
      )}
      {army && (
        <>
          <DataRow
            label={tr('Player')}
            value={army.displayName}
            right={<ClearButton army={army.name} onClear={() => put()} />}
          />
          <DataRow label={tr('Army')} value={army.name} />
        </>
      )}
      <DataRow
        label={tr('Faction')}
        value={army && tg(theme?.name ?? army.factionName)}
        valueColor={theme && accentOnPage(theme.accent)}
      />
      <DataRow label={tr('Detachment(s)')} value={army?.detachments.map((name) => tg(name)).join(' · ')} />
      {hasDisposition && (
        <DataRow label={tr('Disposition')} value={army?.disposition && tg(army.disposition)} />
      )}
      <DataRow label={tr('Points')} value={army?.points ? String(army.points) : undefined} />
      {army && <SharedArmySheetButton army={army} colours={colours} playerName={army.displayName || title} />}
      <SheetHost of={form}>
        {(playerName, isOpen) => (
          <ManualArmySheet
            visible={isOpen}
            title={title}
            army={army}
            playerName={playerName}
            onSave={put}
            onClose={form.close}
          />
        )}
      </SheetHost>
      <SheetHost of={friends}>
        {(_, isOpen) => (
          <FriendSheet
            visible={isOpen}
            onName={(name) => form.way(name).onPress()}
            onList={put}
            onClose={friends.close}
          />
        )}
      </SheetHost>
    </>
  )
}

/**
 * Lets the player choose which disposition the pair plays. Hidden unless the lists of the pair have two different ones.
 */
function TeamDisposition() {
  const picker = useSheetController<'disposition'>()
  const { accent } = useSideColours().me
  const { several, played } = useSetup((setup) => ({
    several: myDispositionChoices(setup).length > 1,
    played: myDisposition(setup),
  }))
  // Has to stay below the hooks, which must run in the same number on each render. The same goes
  // for the early return in TeamWarlord.
  if (!several) return null
  return (
    <Labelled label={tr('Team Disposition')}>
      <FieldButton
        label={played ? tg(played) : tr('Select disposition')}
        sub={tr('Your pair plays one. It sets both primary missions.')}
        accentColor={accent}
        placeholder={!played}
        {...picker.way('disposition')}
      />
      <SheetHost of={picker}>
        {(_, isOpen) => <TeamDispositionPicker visible={isOpen} onClose={picker.close} />}
      </SheetHost>
    </Labelled>
  )
}

/**
 * Lets a side name one warlord for both armies. Hidden while the armies of the pair offer no unit
 * for it.
 */
function TeamWarlord({ side, pair }: { side: Side; pair: readonly SharedArmy[] }) {
  const picker = useSheetController<'warlord'>()
  const { accent } = useSideColours()[side]
  const chosen = useSetup((setup) => chosenWarlord(setup, side))
  const own = useSetup((setup) => setup.list)
  // Worked out again only when `pair` is another array, not each time the picker opens or closes.
  const options = useMemo(() => warlordOptions(pair), [pair])
  if (!options.length) return null
  const current = teamWarlord(pair, chosen)
  // The current warlord is looked up by isSameUnit and not by `===`, so a separate record of the
  // same unit still matches. If the unit is no longer among the options, nothing is found and the
  // button asks for a pick again.
  const warlord = options.find((option) => isSameUnit(option, current))
  return (
    <Labelled label={tr('Team Warlord')}>
      <FieldButton
        label={
          warlord
            ? `${warlordName(own, warlord)} · ${warlordOwner(pair, side, warlord)}`
            : tr('Pick your Warlord')
        }
        accentColor={accent}
        placeholder={!warlord}
        {...picker.way('warlord')}
      />
      <SheetHost of={picker}>
        {(_, isOpen) => <TeamWarlordPicker side={side} visible={isOpen} onClose={picker.close} />}
      </SheetHost>
    </Labelled>
  )
}

/**
 * Lists what is wrong with the pair as a team, with errors in the danger colour and other levels
 * as warnings. The message is also the key, so two issues of a pair must not share the same text.
 */
function MusterIssues({ pair }: { pair: readonly SharedArmy[] }) {
  // Only these two shared choices go into the check beside the armies. The selector builds a new
  // object, so the memo below saves work only as long as useSetup hands back the earlier object
  // for equal fields.
  const team = useSetup(({ choices }) => ({
    teamDisposition: choices.teamDisposition,
    teamWarlord: choices.teamWarlord,
  }))
  const issues = useMemo(() => musterIssues(pair, team), [pair, team])
  return issues.map(({ level, message }) => (
    <Text key={message} variant="caption" tone={level === 'error' ? 'danger' : 'warning'}>
      {message}
    </Text>
  ))
}

/**
 * `flex: 1` in `way` splits the row evenly between the scan and form buttons, whatever the length
 * of their titles.
 */
const styles = themedSheet(() => ({
  ways: { flexDirection: 'row', gap: Spacing.two },
  way: { flex: 1, paddingHorizontal: Spacing.two },
  block: { gap: Spacing.two, paddingTop: Spacing.two, borderTopWidth: 1, borderColor: Palette.line },
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: Spacing.two },
}))
