/*
 * Collects what happened to each unit in a battle and applies it to the Crusade force in one step.
 * The answers live in a draft that starts from the game and the battle, takes in what was kept
 * earlier, and is kept again at each edit, so the sheet can be closed halfway. Unit rows send
 * partial changes up, and the draft helpers work out what follows from them. Settling is possible
 * once no Out of Action test is open; it then updates the force, publishes it, forgets the draft
 * and closes the sheet.
 */
import { memo, useCallback, useRef, useState } from 'react'
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { RulesText } from '@/datasheets/RulesText'
import { tg } from '@/i18n/content'
import { joinWithColon, tr, trk, trn } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { D6Picker } from '@/ui/D6Picker'
import { Labelled } from '@/ui/Labelled'
import { ModelStepper } from '@/ui/ModelStepper'
import { Pill } from '@/ui/Pill'
import { Text } from '@/ui/Text'
import type { BattleRecord } from '@/w40k/battle/records'
import type { CrusadeGame } from '@/w40k/battle/rules/formats/crusade'
import {
  AGENDAS,
  BATTLE_SCARS,
  CRUSADE_BLESSINGS,
  type CrusadeRule,
  OUT_OF_ACTION,
  ruleNamed,
  XP_SOURCES,
} from '@/w40k/data/crusadeTables'
import {
  DEVOURING_BLESSING,
  type DestroyedEnemyShare,
  draftToSettlement,
  killsGiven,
  mustBlow,
  newSettleDraft,
  type SettleDraft,
  type SettleDraftUnit,
  SURVIVOR_BLESSING,
  setDraftUnit,
  survivorXp,
  unansweredUnitCount,
  wouldLeave,
} from '@/w40k/lists/crusade/battleSettlementDraft'
import { RP_CAP } from '@/w40k/lists/crusade/cards'
import {
  forgetBattleSettlementDraft,
  keepBattleSettlementDraft,
  restoredSettleDraft,
} from '@/w40k/lists/crusade/keptSettlementDrafts'
import { publishForceSnapshot } from '@/w40k/lists/crusade/publish'
import { newEntryTimeAndIds } from '@/w40k/lists/crusade/records'
import { settleBattleTx } from '@/w40k/lists/crusade/settle'
import { unitFacts } from '@/w40k/lists/crusade/unitCard'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { ruleBoxStyles } from './RuleBox'
import { ScarTable } from './ScarSheet'

/**
 * The labels go through `tr` only when the pills are drawn, so this constant doesn't fix a
 * language when the module loads.
 */
const DEVOURED: readonly { id: DestroyedEnemyShare; label: string }[] = [
  { id: 'none', label: trk('Less than half') },
  { id: 'half', label: trk('Half or more (+1 RP)') },
  { id: 'all', label: trk('All of it (+3 RP)') },
]

/**
 * Only the fields that changed; `setDraftUnit` merges them into the unit with that `uid`.
 */
type UnitChange = Partial<SettleDraftUnit>

interface SettleSheetProps {
  game: CrusadeGame
  battle: BattleRecord
  onClose: () => void
}

/** Applies the results of a battle to its Crusade force, unit by unit. */
export function SettleSheet({ game, battle, onClose }: SettleSheetProps) {
  const { force, enemyDestroyed } = game
  const userId = useAuth().user?.id
  const { getRoster, updateCrusade } = useRosters((state) => ({
    getRoster: state.getRoster,
    updateCrusade: state.updateCrusade,
  }))
  // Runs once, when the sheet opens. A `game` or `battle` that changes later doesn't rebuild the
  // draft, so another battle needs a newly mounted sheet.
  const [draft, setDraft] = useState(() => restoredSettleDraft(newSettleDraft(game, battle), force))
  // The newest draft, readable without waiting for a render. Because `change` reads it here, it
  // needn't depend on `draft` and stays the same function from edit to edit, which the memoised
  // rows rely on. It also lets quick edits add up: if kills go to 2 and Bonus XP to 1 before a
  // render, the second edit starts from the draft that has the 2 kills.
  const latest = useRef(draft)
  // Every edit has to go through here, so that the ref, the state and the kept draft stay the
  // same. Setting the state alone would let the next unit change start from an old draft and undo
  // the edit.
  const edit = useCallback((next: SettleDraft) => {
    latest.current = next
    setDraft(next)
    keepBattleSettlementDraft(next)
  }, [])
  const change = useCallback(
    (uid: string, fields: UnitChange) => edit(setDraftUnit(latest.current, force, uid, fields)),
    [edit, force],
  )
  // While this is above 0 the Settle button is disabled and the footer tells how many tests are
  // missing.
  const open = unansweredUnitCount(draft)
  // Compared with the enemy units destroyed, when that number is known. Giving out too many only
  // turns the text into a warning: with 5 destroyed and 6 given out, the player can still settle.
  const given = killsGiven(draft)

  const settle = () => {
    // Turns the answers into a settlement before the force is touched. The unit facts, in
    // contrast, are taken inside the update, from the same roster that the transaction changes.
    const settlement = draftToSettlement(draft)
    updateCrusade(force.id, (roster) =>
      settleBattleTx(roster, settlement, unitFacts(roster), newEntryTimeAndIds()),
    )
    // Reads the force again because the `force` of this render is the one from before the battle
    // was settled. This needs `updateCrusade` to have stored its result by the time it returns.
    const settled = getRoster(force.id)
    // Not awaited: the sheet closes without waiting for the publishing to end.
    if (settled) void publishForceSnapshot(userId, settled)
    // Comes after the update, so if settling throws, the kept draft is still there and the answers
    // aren't lost.
    forgetBattleSettlementDraft(battle.id)
    onClose()
  }

  // With all tests answered, the footer looks at the points the force has now. Below `RP_CAP` it
  // promises the point for the battle; at the cap it says that none is gained.
  return (
    <CrusadeSheet
      visible
      onClose={onClose}
      eyebrow={tr('CRUSADE · AFTER THE BATTLE')}
      title={tg(force.name)}
      primary={{ title: tr('Settle'), disabled: open > 0, onPress: settle }}
      footer={
        <Text variant="caption" tone={open ? 'muted' : 'secondary'} accessibilityLiveRegion="polite">
          {open
            ? trn(
                open,
                '{n} destroyed unit still needs its Out of Action test.',
                '{n} destroyed units still need their Out of Action tests.',
              )
            : force.crusade.rp < RP_CAP
              ? tr('The force gains 1 RP. Rank ups bring a Battle Honour, claimed on the unit’s card.')
              : tr(
                  'The force has {n} RP already, the most it can hold, and gains none. Rank ups bring a Battle Honour, claimed on the unit’s card.',
                  { n: RP_CAP },
                )}
        </Text>
      }
    >
      {enemyDestroyed !== undefined && (
        <View style={ruleBoxStyles.row}>
          <Text variant="label" tone="muted" numberOfLines={1} style={ruleBoxStyles.texts}>
            {tr('Enemy units destroyed: {n}', { n: enemyDestroyed })}
          </Text>
          <Text variant="caption" tone={given > enemyDestroyed ? 'warning' : 'accent'}>
            {tr('{given} given out', { given })}
          </Text>
        </View>
      )}
      <Agendas names={battle.crusadeGame?.agendas ?? []} />
      <Blessings draft={draft} onDevour={(devouring) => edit({ ...draft, devouring })} />
      <View style={styles.sources}>
        {Object.entries(XP_SOURCES).map(([key, { name, text }]) => (
          <View key={key}>
            <Text variant="label" tone="muted">
              {tg(name)}
            </Text>
            <Text variant="caption" tone="muted">
              {tg(text)}
            </Text>
          </View>
        ))}
      </View>
      {draft.units.map((unit) => (
        <UnitRow key={unit.uid} unit={unit} survivor={survivorXp(draft, unit)} onChange={change} />
      ))}
    </CrusadeSheet>
  )
}

// ---- What was chosen for the battle ----

/** A rule that this version doesn't know is shown by its name alone. */
const Rules = ({ names, table }: { names: readonly string[]; table: readonly CrusadeRule[] }) =>
  names.map((name) => (
    <View key={name}>
      <Text variant="subheading">{tg(name)}</Text>
      <RulesText text={ruleNamed(table, name)?.text ?? ''} />
    </View>
  ))

/**
 * An empty list gives `false`, which React draws as nothing. No XP is worked out from the Agendas:
 * the player adds it by hand to each unit's Bonus XP.
 */
const Agendas = ({ names }: { names: readonly string[] }) =>
  names.length > 0 && (
    <Labelled tone="muted" label={tr('Your Agendas')}>
      <Rules names={names} table={AGENDAS} />
      <Text variant="caption" tone="muted">
        {tr('XP an Agenda earned goes in each unit’s Bonus XP.')}
      </Text>
    </Labelled>
  )

interface BlessingsProps {
  draft: SettleDraft
  onDevour: (devouring: DestroyedEnemyShare) => void
}

/**
 * Two Blessings need more than their text. For `SURVIVOR_BLESSING` a note is enough, since the XP
 * is worked out for each unit and shown on its row. For `DEVOURING_BLESSING` the player has to
 * tell how much of the enemy fell, and the answer is stored in the draft.
 */
const Blessings = ({ draft: { blessings, devouring }, onDevour }: BlessingsProps) =>
  blessings.length > 0 && (
    <Labelled tone="muted" label={tr('Your Blessings')}>
      <Rules names={blessings} table={CRUSADE_BLESSINGS} />
      {blessings.includes(SURVIVOR_BLESSING) && (
        <Text variant="caption" tone="muted">
          {tr('Each unit still standing gains 1 XP for it, counted on its row.')}
        </Text>
      )}
      {blessings.includes(DEVOURING_BLESSING) && (
        <>
          <Text variant="caption" tone="muted">
            {tr('How much of the enemy was destroyed or Below Half-strength as the battle ended?')}
          </Text>
          <View style={styles.pills}>
            {DEVOURED.map(({ id, label }) => (
              <Pill key={id} label={tr(label)} on={id === devouring} onPress={() => onDevour(id)} />
            ))}
          </View>
        </>
      )}
    </Labelled>
  )

// ---- One unit ----

interface UnitRowProps {
  unit: SettleDraftUnit
  /** XP that a Blessing gives the unit for surviving. */
  survivor: number
  /**
   * Takes the `uid` so that one function can serve all rows. A new closure for each row would
   * defeat the `memo` below.
   */
  onChange: (uid: string, fields: UnitChange) => void
}

/**
 * Drawn again when its own props change, not at each edit of the sheet. A unit that is `gone` has
 * no switch for being destroyed, and an `exempt` one has neither counts nor a test. The message
 * for a gone unit sits inside the exempt branch, so it appears only if the unit is marked as both.
 */
const UnitRow = memo(function UnitRow({ unit, survivor, onChange }: UnitRowProps) {
  useThemeRepaint()
  const { uid, name, nickname, gone, exempt, destroyed } = unit
  const change = (fields: UnitChange) => onChange(uid, fields)
  // `||` rather than `??`, so that an empty nickname also falls back to the unit's name.
  const shown = nickname || tg(name)
  return (
    <View style={[ruleBoxStyles.box, destroyed && styles.destroyed]} testID="settle-unit">
      <View style={ruleBoxStyles.row}>
        <View style={ruleBoxStyles.texts}>
          <Text variant="subheading" numberOfLines={1}>
            {shown}
          </Text>
          {nickname ? (
            <Text variant="caption" tone="muted" numberOfLines={1}>
              {tg(name)}
            </Text>
          ) : null}
        </View>
        {!gone && (
          <Chip
            small
            role="switch"
            accent={Palette.danger}
            label={destroyed ? tr('DESTROYED') : tr('SURVIVED')}
            accessibilityLabel={tr('{unit}: destroyed', { unit: shown })}
            on={destroyed}
            onPress={() => change({ destroyed: !destroyed })}
          />
        )}
      </View>
      {exempt ? (
        <Text variant="caption" tone="muted">
          {gone
            ? tr('This unit is no longer in the force.')
            : tr('Never gains XP and passes every Out of Action test.')}
        </Text>
      ) : (
        <>
          <Count
            label={tr('Enemy units destroyed')}
            value={unit.kills}
            onChange={(kills) => change({ kills })}
          />
          <Count label={tr('Bonus XP')} value={unit.bonusXp} onChange={(bonusXp) => change({ bonusXp })} />
          {survivor > 0 && (
            <Text variant="caption" tone="muted">
              {tr('+{n} XP from the Blessing: the unit is still standing.', { n: survivor })}
            </Text>
          )}
          {unit.canBeMarked ? (
            <ChoiceRow selected={unit.marked} onPress={() => change({ marked: !unit.marked })}>
              <Text variant="bodySm" style={ruleBoxStyles.texts}>
                {tr('Marked for Greatness (+3 XP)')}
              </Text>
              <ChoiceCheck on={unit.marked} />
            </ChoiceRow>
          ) : (
            <Text variant="caption" tone="muted">
              {tr('Cannot be Marked for Greatness.')}
            </Text>
          )}
          {destroyed && <OutOfAction unit={unit} onChange={change} />}
        </>
      )}
    </View>
  )
})

interface CountProps {
  label: string
  value: number
  onChange: (value: number) => void
}

/**
 * Gives the stepper no maximum. More kills can therefore be entered than enemy units were
 * destroyed, which the line at the top of the sheet then shows as a warning.
 */
const Count = ({ label, value, onChange }: CountProps) => (
  <View style={ruleBoxStyles.row}>
    <Text variant="bodySm" style={ruleBoxStyles.texts}>
      {label}
    </Text>
    <ModelStepper small accessibilityLabel={label} value={value} onChange={onChange} />
  </View>
)

interface OutOfActionProps {
  unit: SettleDraftUnit
  /**
   * Already bound to the unit by its row, so it takes the fields alone.
   */
  onChange: (fields: UnitChange) => void
}

/** The scar that makes the Out of Action test harder. */
const WEARY = ruleNamed(BATTLE_SCARS, 'Battle-weary')

/** The Out of Action test of a destroyed unit, and what a failed test costs the unit. */
function OutOfAction({ unit, onChange }: OutOfActionProps) {
  // `failed` is read from the draft and not compared with the roll here. Without a roll only the
  // picker shows. A roll that didn't fail shows the pass, and a failed one leads either to the
  // unit leaving the force or to `Cost`, never to both.
  const { roll, failed, scarsHeld, honoursDue } = unit
  const name = tg(OUT_OF_ACTION.name)
  return (
    <Labelled tone="muted" label={name}>
      <RulesText text={OUT_OF_ACTION.text} />
      {WEARY && scarsHeld.includes(WEARY.name) && (
        <Text variant="caption" tone="warning">
          {joinWithColon(tg(WEARY.name), tg(WEARY.text))}
        </Text>
      )}
      <D6Picker label={name} value={roll} onChange={(face) => onChange({ roll: face })} />
      {roll !== undefined && !failed && (
        <Text variant="caption" tone="success">
          {tr('Passed: the unit recovers in full.')}
        </Text>
      )}
      {failed && wouldLeave(unit) && (
        <>
          <Text variant="caption" tone="danger">
            {tr('Failed, with three scars and no honour left to lose: the unit leaves the force for good.')}
          </Text>
          {honoursDue > 0 && (
            <Text variant="caption" tone="warning">
              {trn(honoursDue, '{n} Battle Honour to claim', '{n} Battle Honours to claim')}
            </Text>
          )}
        </>
      )}
      {failed && !wouldLeave(unit) && <Cost unit={unit} onChange={onChange} />}
    </Labelled>
  )
}

function Cost({ unit, onChange }: OutOfActionProps) {
  // The list of honours appears only while `choice` is 'blow', also when the blow is forced. As
  // the pills are hidden then, the draft itself must already hold that choice. An honour is named
  // by its name and weapon, with a missing weapon left out: "A · B" for both, "A" for the name
  // alone.
  const { choice, honours, honourId, scar, scarsHeld } = unit
  // When the player does have a choice, each pill clears what was picked for the other. Going from
  // a blow to a scar drops the `honourId`, so the draft doesn't keep two costs for one failed
  // test. Without honours the blow can't be chosen, which leaves the scar.
  const forced = mustBlow(unit)
  return (
    <>
      <Text variant="caption" tone="danger">
        {forced
          ? tr('Failed. With three scars already, the unit must take a Devastating Blow.')
          : tr('Failed. Choose what it costs the unit.')}
      </Text>
      {!forced && (
        <View style={styles.pills}>
          <Pill
            label={tg(OUT_OF_ACTION.blow)}
            on={choice === 'blow'}
            disabled={!honours.length}
            onPress={() => onChange({ choice: 'blow', scar: undefined })}
          />
          <Pill
            label={tg(OUT_OF_ACTION.scar)}
            on={choice === 'scar'}
            onPress={() => onChange({ choice: 'scar', honourId: undefined })}
          />
        </View>
      )}
      {choice === 'blow' &&
        honours.map(({ id, name, weapon }) => (
          <ChoiceRow key={id} radio selected={id === honourId} onPress={() => onChange({ honourId: id })}>
            <Text variant="bodySm">
              {tr('Lose {name}', {
                name: [name, weapon].flatMap((part) => (part ? tg(part) : [])).join(' · '),
              })}
            </Text>
          </ChoiceRow>
        ))}
      {choice === 'scar' && (
        <ScarTable held={scarsHeld} pick={scar} onPick={(name) => onChange({ scar: name })} />
      )}
    </>
  )
}

/**
 * `destroyed` has to follow `box` in the row's style array for its border colour to win.
 */
const styles = themedSheet(() => ({
  pills: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  sources: { gap: Spacing.one },
  destroyed: { borderColor: Palette.danger },
}))
