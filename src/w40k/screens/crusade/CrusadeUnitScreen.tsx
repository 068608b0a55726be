import { useLocalSearchParams, useRouter } from 'expo-router'
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { isLocked } from '@/lists/locks'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { Figure } from '@/ui/Figure'
import { LinkButton } from '@/ui/LinkButton'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { usePageFaction } from '@/ui/usePageFaction'
import { type PressHandlers, useWayToPage } from '@/ui/wayTo'
import { RELIC_TIERS, rowWithId } from '@/w40k/data/crusadeTables'
import { SCAR_CAP } from '@/w40k/lists/crusade/cards'
import { effectLines } from '@/w40k/lists/crusade/effectTexts'
import { type RequisitionOffer, unitRequisitionOffers } from '@/w40k/lists/crusade/forceView'
import {
  type BattleHonour,
  type BattleScar,
  type CrusadeList,
  isCrusadeForce,
  newEntryTimeAndIds,
} from '@/w40k/lists/crusade/records'
import {
  addHonourTx,
  addScarTx,
  buyRequisitionTx,
  crusadeCardNumbersOf,
  editHonourTx,
  editScarTx,
  isScarFromTable,
  patchCardTx,
  removeHonourTx,
  removeScarTx,
} from '@/w40k/lists/crusade/transactions'
import {
  honourRule,
  modifiableWeapons,
  relicsBarredFor,
  relicsHeld,
  scarRule,
  type UnitCard,
  unitCard,
  unitKeywords,
} from '@/w40k/lists/crusade/unitCard'
import { useLiveRosterSync, useRosters } from '@/w40k/lists/RostersProvider'
import type { RosterUnit } from '@/w40k/lists/records'
import { unitName } from '../army/armyFigures'
import { UnitNotesPanel } from '../unit/NotesSection'
import { EditCustomRuleSheet } from './CustomRule'
import { HonourSheet, honourKindName } from './HonourSheet'
import { NumbersSheet } from './NumbersSheet'
import { RankTag } from './RankTag'
import { RuleBox } from './RuleBox'
import { ScarSheet } from './ScarSheet'
import { unitTitle } from './unitTitle'

/** The Crusade card of one unit: what it has earned and suffered, and what its force can buy for it. */
export function CrusadeUnitScreen() {
  const { force: id = '', uid = '' } = useLocalSearchParams<{ force?: string; uid?: string }>()
  const { force, loaded } = useRosters((state) => ({ force: state.getRoster(id), loaded: state.loaded }))
  const unit = force?.units.find((entry) => entry.uid === uid)
  if (isCrusadeForce(force) && unit) return <UnitPage force={force} unit={unit} />
  return (
    <Screen>
      <ScreenHeader title={tr('Crusade Card')} />
      {loaded && (
        <Panel>
          <Text tone="secondary">{tr('This unit is no longer in the force.')}</Text>
        </Panel>
      )}
    </Screen>
  )
}

interface UnitProps {
  force: CrusadeList
  unit: RosterUnit
}

interface CardProps extends UnitProps {
  card: UnitCard
}

function UnitPage({ force, unit }: UnitProps) {
  usePageFaction(force.factionId, force.colour)
  useLiveRosterSync(force.id)
  const props = { force, unit, card: unitCard(force, unit) }
  return (
    <Screen>
      <ScreenHeader
        title={unitTitle(force, unit)}
        overline={tg(unit.nickname ? unitName(force, unit) : force.name)}
      />
      <SummaryPanel {...props} />
      <HonoursPanel {...props} />
      <ScarsPanel {...props} />
      <UnitNotesPanel rosterId={force.id} unit={unit} locked={isLocked(force)} />
      <RequisitionsPanel {...props} />
    </Screen>
  )
}

// ---- Rank and numbers ----

function SummaryPanel({ force, unit, card }: CardProps) {
  const wayTo = useWayToPage()
  const updateCrusade = useRosters((state) => state.updateCrusade)
  const correcting = useSheetController<'numbers'>()
  const { exempt, points, rank, xpToNext, crusadePoints } = card
  const { xp, battles, survived, destroyed, honoursDue, legendaryVeterans } = card.card
  const progress =
    xpToNext === undefined ? tr('At the top of its ranks.') : tr('{n} XP to the next rank', { n: xpToNext })
  const { id: roster, factionId, edition } = force
  const faction = unit.alliedFactionId ?? factionId
  return (
    <Panel accent>
      <View style={styles.panel}>
        <View style={styles.row}>
          <View style={styles.texts}>
            {exempt ? (
              <Text variant="caption" tone="muted">
                {tr('Never gains XP or honours, never scars')}
              </Text>
            ) : (
              <RankTag rank={rank} />
            )}
          </View>
          <Text variant="stat">{tr('{points} pts', { points })}</Text>
        </View>
        <View style={styles.row}>
          <Figure label={tr('XP')} value={xp} tone="accent" style={styles.narrow} />
          <Figure
            label={tr('Crusade Pts')}
            value={crusadePoints}
            tone={crusadePoints < 0 ? 'danger' : undefined}
            style={styles.wide}
          />
          <Figure label={tr('Battles')} value={battles} />
          <Figure label={tr('Survived')} value={survived} />
          <Figure label={tr('Kills')} value={destroyed} />
        </View>
        {!exempt && (
          <Text variant="caption" tone="muted">
            {[progress, legendaryVeterans && tr('Legendary Veterans')].filter(Boolean).join(' · ')}
          </Text>
        )}
        {honoursDue > 0 && (
          <Text tone="accent">
            {trn(honoursDue, '{n} Battle Honour to claim', '{n} Battle Honours to claim')}
          </Text>
        )}
        <View style={styles.row}>
          <AccentButton
            size="sm"
            variant="outline"
            title={tr('Datasheet')}
            {...wayTo('unit/[id]', { id: unit.unitId, faction, edition, roster, uid: unit.uid })}
            style={styles.button}
          />
          <AccentButton
            size="sm"
            variant="outline"
            title={tr('Edit Numbers')}
            {...correcting.way('numbers')}
            style={styles.button}
          />
        </View>
      </View>
      <SheetHost of={correcting}>
        {(_, isOpen) =>
          isOpen && (
            <NumbersSheet
              values={crusadeCardNumbersOf(unit)}
              onClose={correcting.close}
              onSave={(numbers) => {
                const { now } = newEntryTimeAndIds()
                updateCrusade(force.id, (roster) => patchCardTx(roster, unit.uid, numbers, now))
                correcting.close()
              }}
            />
          )
        }
      </SheetHost>
    </Panel>
  )
}

// ---- Honours and scars ----

interface EntryBoxProps {
  entry: BattleScar
  title: string
  right: string
  danger?: boolean
  caption?: string
  rule: string
  card: UnitCard
  /** Opens the editor. Only set for entries that the player has written. */
  wayToEdit?: PressHandlers
  onRemove: () => void
}

/** An honour or a scar that the unit has. */
function EntryBox(props: EntryBoxProps) {
  const { entry, title, right, danger = false, caption, rule, card, wayToEdit, onRemove } = props
  const { accent } = useFactionTheme().faction
  const tone = danger ? 'danger' : 'accent'
  const effects = wayToEdit ? effectLines(entry.effect, card.stats, card.edition) : []
  return (
    <RuleBox name={title} right={right} rightTone={tone} colour={danger ? Palette.danger : accent}>
      {caption && (
        <Text variant="caption" tone="muted">
          {caption}
        </Text>
      )}
      <RulesText text={rule} />
      {effects.map((line) => (
        <Text key={line} variant="caption" tone={tone}>
          {line}
        </Text>
      ))}
      <View style={styles.links}>
        {wayToEdit && (
          <LinkButton
            small
            label={tr('Edit')}
            accessibilityLabel={tr('Edit {name}', { name: title })}
            {...wayToEdit}
          />
        )}
        <LinkButton
          small
          label={tr('Remove')}
          accessibilityLabel={tr('Remove {name}', { name: title })}
          onPress={onRemove}
        />
      </View>
    </RuleBox>
  )
}

const askToRemove = (eyebrow: string, title: string, message: string, onPress: () => void) =>
  confirm({
    eyebrow,
    title,
    message,
    buttons: [
      { text: tr('Cancel'), style: 'cancel' },
      { text: tr('Remove'), style: 'destructive', onPress },
    ],
  })

const tierName = (tier: string) => tg(rowWithId(RELIC_TIERS, tier)?.name ?? tier)

function HonoursPanel({ force, unit, card }: CardProps) {
  const updateCrusade = useRosters((state) => state.updateCrusade)
  const sheet = useSheetController<'take' | BattleHonour>()
  const { exempt, honourCap } = card
  const { honours, honoursDue } = card.card

  const tellFull = () =>
    confirm({
      eyebrow: tr('BATTLE HONOUR'),
      title: tr('At the Limit'),
      message: trn(
        honourCap,
        'This unit holds {n} Battle Honour, the most it can. Remove one first to take another.',
        'This unit holds {n} Battle Honours, the most it can. Remove one first to take another.',
      ),
    })
  const remove = ({ id, name }: BattleHonour) =>
    askToRemove(
      tr('BATTLE HONOUR'),
      tr('Let {name} go?', { name: tg(name) }),
      tr('The unit loses the honour and the Crusade points it gave.'),
      () => {
        const { now } = newEntryTimeAndIds()
        updateCrusade(force.id, (roster) => removeHonourTx(roster, unit.uid, id, now))
      },
    )

  return (
    <CountPanel title={tr('Battle Honours')} count={honours.length} cap={honourCap}>
      {honours.length === 0 && (
        <Text variant="bodySm" tone="muted">
          {exempt
            ? tr('This unit never gains Battle Honours.')
            : tr('None yet. Each rank the unit gains brings one.')}
        </Text>
      )}
      {honours.map((honour) => (
        <EntryBox
          key={honour.id}
          entry={honour}
          title={[honour.name, honour.weapon].flatMap((name) => (name ? tg(name) : [])).join(' · ')}
          right={`+${honour.points}`}
          caption={[honourKindName(honour.kind), honour.tier && tierName(honour.tier)]
            .filter(Boolean)
            .join(' · ')}
          rule={honourRule(honour)}
          card={card}
          wayToEdit={honour.kind === 'custom' ? sheet.way(honour) : undefined}
          onRemove={() => remove(honour)}
        />
      ))}
      {!exempt && (
        <AccentButton
          fullWidth
          variant={honoursDue > 0 ? 'solid' : 'outline'}
          title={tr('Add Battle Honour')}
          {...(honours.length < honourCap ? sheet.way('take') : { onPress: tellFull })}
        />
      )}
      <SheetHost of={sheet}>
        {(honour, isOpen) =>
          isOpen &&
          (honour === 'take' ? (
            <HonourSheet
              unitId={unit.uid}
              card={card}
              weapons={modifiableWeapons(force, unit)}
              held={relicsHeld(force)}
              barred={relicsBarredFor(unitKeywords(force, unit))}
              onClose={sheet.close}
              onTake={(taken) => {
                updateCrusade(force.id, (roster) =>
                  addHonourTx(roster, unit.uid, taken, newEntryTimeAndIds()),
                )
                sheet.close()
              }}
            />
          ) : (
            <EditCustomRuleSheet
              eyebrow={tr('BATTLE HONOUR')}
              title={tr('Edit Battle Honour')}
              written={honour}
              nameLabel={tr('Honour name')}
              ruleLabel={tr('Honour rule')}
              card={card}
              onClose={sheet.close}
              onSave={(written) => {
                const { now } = newEntryTimeAndIds()
                updateCrusade(force.id, (roster) => editHonourTx(roster, unit.uid, honour.id, written, now))
                sheet.close()
              }}
            />
          ))
        }
      </SheetHost>
    </CountPanel>
  )
}

function ScarsPanel({ force, unit, card }: CardProps) {
  const updateCrusade = useRosters((state) => state.updateCrusade)
  const sheet = useSheetController<'take' | BattleScar>()
  const { scars } = card.card

  const remove = ({ id, name }: BattleScar) =>
    askToRemove(
      tr('BATTLE SCAR'),
      tr('Take {name} off?', { name: tg(name) }),
      tr('For a scar entered by mistake. Healing one in play is the Repair and Recuperate Requisition.'),
      () => {
        const { now } = newEntryTimeAndIds()
        updateCrusade(force.id, (roster) => removeScarTx(roster, unit.uid, id, now))
      },
    )

  return (
    <CountPanel title={tr('Battle Scars')} count={scars.length} cap={SCAR_CAP}>
      {scars.length === 0 && (
        <Text variant="bodySm" tone="muted">
          {card.exempt
            ? tr('This unit passes every Out of Action test.')
            : tr('None. A failed Out of Action test can leave one.')}
        </Text>
      )}
      {scars.map((scar) => (
        <EntryBox
          key={scar.id}
          danger
          entry={scar}
          title={tg(scar.name)}
          right="-1"
          rule={scarRule(scar)}
          card={card}
          wayToEdit={isScarFromTable(scar.name) ? undefined : sheet.way(scar)}
          onRemove={() => remove(scar)}
        />
      ))}
      {card.canAddScar && (
        <AccentButton fullWidth variant="outline" title={tr('Add Battle Scar')} {...sheet.way('take')} />
      )}
      <SheetHost of={sheet}>
        {(scar, isOpen) =>
          isOpen &&
          (scar === 'take' ? (
            <ScarSheet
              unitId={unit.uid}
              card={card}
              onClose={sheet.close}
              onTake={(taken) => {
                updateCrusade(force.id, (roster) => addScarTx(roster, unit.uid, taken, newEntryTimeAndIds()))
                sheet.close()
              }}
            />
          ) : (
            <EditCustomRuleSheet
              eyebrow={tr('BATTLE SCAR')}
              icon="skull"
              title={tr('Edit Battle Scar')}
              written={scar}
              nameLabel={tr('Scar name')}
              ruleLabel={tr('Scar rule')}
              card={card}
              onClose={sheet.close}
              onSave={(written) => {
                const { now } = newEntryTimeAndIds()
                updateCrusade(force.id, (roster) => editScarTx(roster, unit.uid, scar.id, written, now))
                sheet.close()
              }}
            />
          ))
        }
      </SheetHost>
    </CountPanel>
  )
}

interface CountPanelProps {
  title: string
  count: number
  cap: number
  children: ReactNode
}

const CountPanel = ({ title, count, cap, children }: CountPanelProps) => (
  <Panel title={title} headerRight={`${count} / ${cap}`}>
    <View style={styles.panel}>{children}</View>
  </Panel>
)

// ---- Requisitions ----

/** Requisitions that open the list once bought, so that the player can make the change there. */
const OPENS_LIST: readonly string[] = ['renowned', 'rearm', 'recruits']

function RequisitionsPanel({ force, unit, card }: CardProps) {
  const router = useRouter()
  const updateCrusade = useRosters((state) => state.updateCrusade)
  const { scars } = card.card
  const { rp: held } = force.crusade

  const buyNow = ({ id }: RequisitionOffer, scar?: BattleScar) => {
    const bought = { uid: unit.uid, scarId: scar?.id }
    updateCrusade(force.id, (roster) => buyRequisitionTx(roster, id, newEntryTimeAndIds(), bought))
    if (OPENS_LIST.includes(id))
      router.push({
        pathname: '/roster/[id]',
        params: { id: force.id, unit: unit.uid, ...(id === 'renowned' && { part: 'enhancement' }) },
      })
  }
  const buy = (offer: RequisitionOffer) => {
    const { id, name, rp } = offer
    const healed = id === 'repair' ? scars : []
    confirm({
      eyebrow: tr('REQUISITION · {rp} RP', { rp: held }),
      title: tg(name),
      message: OPENS_LIST.includes(id)
        ? tr('Spend {rp} RP? The list opens next for the change.', { rp })
        : tr('Spend {rp} RP?', { rp }),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        // If the unit has several scars, the player picks the one to remove.
        ...(healed.length > 1
          ? healed.map((scar) => ({
              text: tr('Lose {name}', { name: tg(scar.name) }),
              onPress: () => buyNow(offer, scar),
            }))
          : [{ text: tr('Buy'), onPress: () => buyNow(offer, healed[0]) }]),
      ],
    })
  }

  return (
    <Panel title={tr('Requisitions')} headerRight={tr('{n} RP', { n: held })}>
      <View style={styles.panel}>
        {unitRequisitionOffers(force, unit).map((offer) => {
          const { id, name, rp, affordable, blocked, when, text } = offer
          return (
            <RuleBox
              key={id}
              name={tg(name)}
              right={tr('{n} RP', { n: rp })}
              rightTone={blocked ? 'muted' : affordable ? 'accent' : 'danger'}
            >
              <Text variant="caption" tone="muted">
                {blocked ?? tg(when)}
              </Text>
              <RulesText text={text} />
              <AccentButton
                size="sm"
                variant="outline"
                title={tr('Buy')}
                accessibilityLabel={tr('Buy {name}', { name: tg(name) })}
                disabled={blocked !== undefined || !affordable}
                onPress={() => buy(offer)}
              />
            </RuleBox>
          )
        })}
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  panel: { gap: Spacing.two },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  texts: { flex: 1, minWidth: 0 },
  // The columns differ in width because their labels differ in length.
  narrow: { flex: 0.7 },
  wide: { flex: 1.5 },
  button: { flex: 1 },
  links: { flexDirection: 'row', justifyContent: 'flex-end', gap: Spacing.three },
}))
