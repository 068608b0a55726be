/*
 * Lets the player choose a battle size and units of a crusade force and makes an army list of
 * them. Price, problem and remark all come from one draft; the text of a custom size is kept apart
 * from it because it may be half typed. Pressing Muster settles that text, checks the draft again,
 * closes the sheet and runs the function from useMuster. That function stores the list, records it
 * on the force, makes it active, carries it into a matching battle setup and then offers to start
 * the battle.
 */
import { useRouter } from 'expo-router'
import { useState } from 'react'
import { View } from 'react-native'
import { CUSTOM_POINTS_MAX, CUSTOM_POINTS_MIN, clampPointsLimit } from '@/basics/pointsLimit'
import { tg } from '@/i18n/content'
import { formatNumberLocal, tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { confirm } from '@/ui/confirm'
import { Field } from '@/ui/Field'
import { Labelled } from '@/ui/Labelled'
import { Pill } from '@/ui/Pill'
import { Text } from '@/ui/Text'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { initialChoices, withList } from '@/w40k/battle/setup/choices'
import {
  clearSetupDraft,
  getSetupDraft,
  type SetupDraft,
  setSetupDraft,
} from '@/w40k/battle/store/setupDraft'
import {
  customMusterSize,
  MUSTER_SIZES,
  type MusterDraft,
  musterArmy,
  musterPrice,
  musterProblem,
  musterTotal,
  separatedUnitsNote,
  startMuster,
} from '@/w40k/lists/crusade/muster'
import { type CrusadeList, newEntryTimeAndIds } from '@/w40k/lists/crusade/records'
import { setMusterTx } from '@/w40k/lists/crusade/transactions'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { isSubmitted } from '@/w40k/lists/submittedLists'
import { unitTitle } from './unitTitle'
import { useUnsettledBattles } from './useUnsettledBattles'

interface MusterSheetProps {
  force: CrusadeList
  onClose: () => void
}

/** Picks the units for the next battle and makes an army list of them. */
export function MusterSheet({ force, onClose }: MusterSheetProps) {
  // The function form makes the proposal once, on the first render, so later changes to the force
  // don't reset the player's picks.
  const [draft, setDraft] = useState(() => startMuster(force))
  /** Text in the field for a custom size; undefined if one of the usual sizes is chosen. */
  const [typed, setTyped] = useState<string>()
  const muster = useMuster(force)
  const { size, uids } = draft
  const problem = musterProblem(force, draft)
  // A problem blocks Muster. The note on separated units is only a remark, and it gives way to a
  // problem.
  const remark = problem ?? separatedUnitsNote(force, draft)
  const points = musterTotal(force, uids)
  // An empty text still counts as custom, so clearing the field doesn't make it disappear.
  const custom = typed !== undefined

  /** Updates the battle size while the player types, whenever the number is valid. */
  const type = (digits: string) => {
    // The text is stored even when it isn't a valid size. On the way to 1500 the player passes
    // through 1, 15 and 150, and correcting those would get in the way of typing.
    setTyped(digits)
    const wanted = Number(digits)
    // A number counts only if clamping leaves it unchanged, so one outside the range leaves the
    // last valid size in force. An empty field gives 0 and stops at the first test.
    if (wanted && clampPointsLimit(wanted) === wanted)
      setDraft({ size: customMusterSize(force, wanted), uids })
  }
  /** The draft with the size typed so far: on a phone, pressing a button doesn't blur the field first. */
  const settled = (): MusterDraft =>
    custom ? { size: customMusterSize(force, Number(typed) || size.points), uids } : draft
  // Also writes the size back into the field, so an emptied field shows the size in use again. The
  // draft is returned because the state set here can't be read until the next render.
  const settle = () => {
    const next = settled()
    setDraft(next)
    if (custom) setTyped(String(next.size.points))
    return next
  }
  // Keeps the order of picking: a unit that is taken out and put back goes to the end.
  const toggle = (uid: string) =>
    setDraft({ size, uids: uids.includes(uid) ? uids.filter((other) => other !== uid) : [...uids, uid] })

  return (
    <CrusadeSheet
      visible
      onClose={onClose}
      eyebrow={tr('CRUSADE')}
      icon="battle"
      title={tr('Muster an Army')}
      caption={tr('Pick the units for this battle. They go into a locked list for Battle Setup.')}
      primary={{
        title: tr('Muster'),
        disabled: problem !== undefined,
        onPress: () => {
          // Goes on with the returned draft, since `draft` in this handler is still the one from
          // the last render.
          const next = settle()
          // Settling can change the size, and with it the answer, so the check behind the disabled
          // button isn't enough.
          if (musterProblem(force, next)) return
          // The sheet is told to close before muster opens a dialog of its own.
          onClose()
          muster(next)
        },
      }}
      footer={
        <View>
          <Text variant="stat" tone={points > size.points ? 'danger' : 'accent'}>
            {tr('{points} / {limit} pts', { points, limit: size.points })}
          </Text>
          {remark && uids.length > 0 && (
            <Text variant="caption" tone="warning" accessibilityLiveRegion="polite">
              {remark}
            </Text>
          )}
        </View>
      }
    >
      <Labelled tone="muted" label={tr('Battle Size')}>
        <View style={styles.pills}>
          {MUSTER_SIZES.map((offered) => (
            <Pill
              key={offered.name}
              label={tg(offered.name)}
              sub={tr('{n} pts', { n: offered.points })}
              on={!custom && size.points === offered.points}
              onPress={() => {
                // Leaves the custom mode and starts over for this size, so the units picked so far
                // give way to a new proposal. Typing a custom size keeps them.
                setTyped(undefined)
                setDraft(startMuster(force, offered))
              }}
            />
          ))}
          <Pill
            label={tr('Custom')}
            sub={custom ? tr('{n} pts', { n: size.points }) : tr('any')}
            on={custom}
            onPress={() => setTyped(String(size.points))}
          />
        </View>
        {custom && <CustomSize typed={typed} onType={type} onLeave={settle} />}
      </Labelled>
      <Labelled tone="muted" label={tr('Units')}>
        {force.units.map((unit) => {
          const picked = uids.includes(unit.uid)
          // The price is worked out from the whole selection as well as the unit, so it is asked
          // for again after each toggle.
          return (
            <ChoiceRow key={unit.uid} selected={picked} onPress={() => toggle(unit.uid)}>
              <View style={styles.texts}>
                <Text variant="subheading" numberOfLines={1}>
                  {unitTitle(force, unit)}
                </Text>
                <Text variant="caption" tone="muted">
                  {tr('{points} pts', { points: musterPrice(force, uids, unit) })}
                </Text>
              </View>
              <ChoiceCheck on={picked} />
            </ChoiceRow>
          )
        })}
      </Labelled>
    </CrusadeSheet>
  )
}

interface CustomSizeProps {
  typed: string
  /**
   * Gets digits only: "1,500" arrives as "1500".
   */
  onType: (digits: string) => void
  /**
   * Called when the field commits, to settle the typed size.
   */
  onLeave: () => void
}

const CustomSize = ({ typed, onType, onLeave }: CustomSizeProps) => (
  <View style={styles.custom}>
    <View style={styles.field}>
      <Field
        numeric
        label={tr('Custom game size in points')}
        placeholder="1500"
        maxLength={5}
        value={typed}
        onChangeText={(text) => onType(text.replace(/\D/g, ''))}
        onCommit={onLeave}
      />
    </View>
    <Text variant="caption" tone="muted" style={styles.texts}>
      {tr('pts, any size from {CUSTOM_POINTS_MIN} to {toLocaleString}', {
        CUSTOM_POINTS_MIN,
        toLocaleString: formatNumberLocal(CUSTOM_POINTS_MAX),
      })}
    </Text>
  </View>
)

/** Puts the army into the battle that is being set up. The opponent, the link and everything else are kept. */
const bringToSetup = (draft: SetupDraft, army: Roster) =>
  setSetupDraft(withList(initialChoices(draft, null), army))

/** Returns a function that makes the army the active list and offers to start its battle. */
function useMuster(force: CrusadeList) {
  const router = useRouter()
  const { getRoster, updateCrusade, importRoster, setActiveRoster } = useRosters()
  // Roster ids of the current battle and the waiting ones. Without a current battle the first
  // entry is undefined, which matches no army.
  const playing = useBattles(({ session, waiting }) =>
    [session, ...waiting.map((battle) => battle.session)].map((battle) => battle?.rosterId),
  )
  const unsettled = useUnsettledBattles(force)

  /**
   * Whether the new army may overwrite the one mustered last. It may if the last army belongs to this force, isn't
   * handed in to an event, and isn't needed by any battle.
   */
  const mayReplace = (army: Roster | undefined): army is Roster =>
    army?.crusadeArmyOf === force.id &&
    !isSubmitted(army) &&
    !playing.includes(army.id) &&
    !unsettled.some(({ rosterId }) => rosterId === army.id)

  // Runs when the player musters, after the sheet has been told to close. It therefore works with
  // the force and battles of the render it came from.
  return (draft: MusterDraft) => {
    const { now, newId } = newEntryTimeAndIds()
    // There may be no last army; mayReplace then gets undefined and refuses, and a new list is
    // made.
    const last = getRoster(force.crusade.armyRosterId ?? '')
    const replaced = mayReplace(last)
    // Keeping the id overwrites the last list in place, so whatever refers to that id now finds
    // the new army. With a fresh id, the old list stays beside the new one.
    const army = musterArmy(force, draft, { id: replaced ? last.id : newId(), now })
    if (replaced) updateCrusade(army.id, () => army)
    else importRoster(army)
    // Records the army's id and its units on the force. The next muster finds the list to replace
    // through this id.
    updateCrusade(force.id, (roster) => setMusterTx(roster, army.id, draft.uids))
    setActiveRoster(army.id)
    const begun = getSetupDraft()
    // Also used by the Start Battle button, so it keeps the answer from before the dialog.
    const isSetUp = begun?.crusadeGame?.forceId === force.id
    // Done before the player answers the dialog, so the setup has the new army even after Later.
    if (isSetUp) bringToSetup(begun, army)
    confirm({
      eyebrow: tr('CRUSADE'),
      title: tr('Army Mustered'),
      message: tr('{name} is now your active list: {points} points for {size}.', {
        name: tg(army.name),
        points: musterTotal(force, draft.uids),
        size: tg(draft.size.name),
      }),
      buttons: [
        { text: tr('Later'), style: 'cancel' },
        {
          text: tr('Start Battle'),
          onPress: () => {
            // Read again, as the draft may have changed while the dialog was open. A linked one
            // keeps its link and gets the army. Without a link, a draft for this force already has
            // the army, and any other is cleared so that the setup doesn't open with another
            // game's choices.
            const linked = getSetupDraft()
            if (linked?.linkedCode) bringToSetup(linked, army)
            else if (!isSetUp) clearSetupDraft()
            router.push('/battle/start')
          },
        },
      ],
    })
  }
}

const styles = themedSheet(() => ({
  pills: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  custom: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  field: { width: 96 },
  texts: { flex: 1, minWidth: 0 },
}))
