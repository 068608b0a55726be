/*
 * Sheet that gives a unit one Battle Honour: from a trait table, as a pair of weapon
 * modifications, as a relic or in the player's own words. One Choice object holds the selections
 * of the kinds side by side, and the sections change it through a shared merge function, so
 * switching kinds loses nothing. On each render the choice and the written draft are reduced to a
 * finished honour or undefined, which decides whether Add is enabled and supplies the tier for the
 * points. The written text sits in a draft keyed by the unit, apart from the Choice.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { useDraft } from '@/account/useDraft'
import { tg } from '@/i18n/content'
import { tr, trc, trk, trn } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Labelled } from '@/ui/Labelled'
import { Pill } from '@/ui/Pill'
import { Text } from '@/ui/Text'
import {
  BATTLE_TRAIT_TABLES,
  CRUSADE_RELICS,
  RELIC_TIERS,
  rowWithId,
  ruleNamed,
  WEAPON_MODIFICATIONS,
} from '@/w40k/data/crusadeTables'
import { honourPoints, rollTrait, rollWeaponMods, traitsHeld } from '@/w40k/lists/crusade/cards'
import type { HonourKind } from '@/w40k/lists/crusade/records'
import type { NewHonour } from '@/w40k/lists/crusade/transactions'
import type { ModifiableWeapon, UnitCard } from '@/w40k/lists/crusade/unitCard'
import { type CustomRule, EMPTY_CUSTOM_RULE, NewCustomRule } from './CustomRule'
import { RollButton } from './RollButton'
import { RuleChoice, takenRuleLabel } from './RuleChoice'

/**
 * The order here is the order of the pills. The labels are translated with tr when they are shown,
 * not here, because this array is built only once, when the module loads.
 */
const KINDS: readonly { kind: HonourKind; label: string }[] = [
  { kind: 'trait', label: trk('Battle Trait') },
  { kind: 'weapon-mod', label: trk('Weapon Modification') },
  { kind: 'relic', label: trk('Crusade Relic') },
  { kind: 'custom', label: trk('Written by Hand') },
]

/** Name of an honour's kind, for a list of honours. */
export const honourKindName = (kind: HonourKind): string =>
  kind === 'custom' ? tr('Battle Honour') : tr(KINDS.find((row) => row.kind === kind)?.label ?? '')

/** What the player has selected for each kind of honour. */
interface Choice {
  /**
   * Decides which of the other fields count; those of the other kinds are kept but ignored.
   */
  kind: HonourKind
  table: string
  trait?: string
  weapon?: string
  /**
   * Names of the picked modifications. The honour is complete at exactly two.
   */
  mods: readonly string[]
  relic?: string
}

/**
 * Returns the honour, or undefined while the selection is incomplete. It reads only the fields of
 * the current kind, so a relic picked earlier can't slip into a trait. Points are left out of the
 * result because they depend on the tier that is found here; the sheet adds them when the honour
 * is taken.
 */
function chosenHonour(
  { kind, table, trait, weapon, mods, relic }: Choice,
  written: CustomRule,
): Omit<NewHonour, 'points'> | undefined {
  switch (kind) {
    case 'trait':
      return trait ? { kind, name: trait, table } : undefined
    case 'weapon-mod':
      // A weapon with one modification is still unfinished. The spread gives the honour its own
      // array, since the one in the choice is readonly.
      return weapon && mods.length === 2
        ? { kind, name: trk('Weapon Modifications'), weapon, mods: [...mods] }
        : undefined
    case 'relic': {
      // The choice keeps only the relic's name. Its row is looked up for the tier, which the
      // points need, and a name without a row gives no honour.
      const row = relic && ruleNamed(CRUSADE_RELICS, relic)
      return row ? { kind, name: row.name, tier: row.tier } : undefined
    }
    case 'custom':
      // Text and effect go along with the name, even if they are empty; only the name is required.
      return written.name.trim() ? { kind, ...written } : undefined
  }
}

interface HonourSheetProps {
  unitId: string
  card: UnitCard
  weapons: readonly ModifiableWeapon[]
  /** The relics that the force has. */
  held: ReadonlySet<string>
  /** Why the unit can't carry a relic, by the relic's name. */
  barred: ReadonlyMap<string, string>
  onTake: (honour: NewHonour) => void
  onClose: () => void
}

/** Gives the unit a Battle Honour that is rolled, picked or written by hand. */
export function HonourSheet({ unitId, card, weapons, held, barred, onTake, onClose }: HonourSheetProps) {
  // Used just for the default weapon below: the first unmodified one that is carried, else the
  // first unmodified one, else none. With A modified, B not carried and C carried, the sheet
  // starts on C.
  const open = weapons.filter(({ modified }) => !modified)
  const draft = useDraft(`honour ${unitId}`, EMPTY_CUSTOM_RULE)
  // These are starting values, read on the first render only. If a draft was begun earlier, the
  // sheet opens on the written kind so that the player finds the text at once. A card without
  // tables falls back to the id 'infantry'.
  const [choice, setChoice] = useState<Choice>({
    kind: draft.begun ? 'custom' : 'trait',
    table: card.tables[0]?.id ?? 'infantry',
    weapon: (open.find(({ carried }) => carried) ?? open[0])?.name,
    mods: [],
  })
  // Merges into the latest state rather than the rendered one, so two changes made before the next
  // render both count.
  const change = (fields: Partial<Choice>) => setChoice((now) => ({ ...now, ...fields }))
  const { kind } = choice
  const honour = chosenHonour(choice, draft.form)
  // Worked out even while the honour is incomplete, because the footer always shows it. The tier
  // is undefined until a relic is picked.
  const points = honourPoints(kind, card.titanic, honour?.tier)
  const section = { card, choice, change }
  return (
    <CrusadeSheet
      visible
      onClose={onClose}
      onCancel={() => {
        // Cancelling gives up the written text. onClose by itself leaves the draft alone, so the
        // text is there the next time.
        draft.forget()
        onClose()
      }}
      eyebrow={tr('BATTLE HONOUR')}
      title={tr('Add Battle Honour')}
      caption={tr('Roll on a table or pick one.')}
      primary={{
        title: tr('Add'),
        disabled: !honour,
        onPress: () => {
          // The button is already disabled without an honour; this check also narrows the type for
          // the spread below.
          if (!honour) return
          // Text begun by hand is kept when the honour taken is of another kind.
          if (kind === 'custom') draft.forget()
          onTake({ ...honour, points })
        },
      }}
      footer={
        <Text variant="caption" tone="muted">
          {trn(points, 'Adds {n} Crusade point.', 'Adds {n} Crusade points.')}
        </Text>
      }
    >
      <View style={styles.pills}>
        {KINDS.map((row) => (
          <Pill
            key={row.kind}
            label={tr(row.label)}
            on={row.kind === kind}
            onPress={() => change({ kind: row.kind })}
          />
        ))}
      </View>
      {kind === 'trait' && <Traits {...section} />}
      {kind === 'weapon-mod' && <Modifications choice={choice} change={change} weapons={weapons} />}
      {kind === 'relic' && <Relics {...section} held={held} barred={barred} />}
      {kind === 'custom' && (
        <>
          <Text variant="caption" tone="muted">
            {tr(
              'A Battle Trait from your codex, or any honour another book gives. Write the rule in your own words.',
            )}
          </Text>
          <NewCustomRule
            draft={draft}
            nameLabel={tr('Honour name')}
            ruleLabel={tr('Honour rule')}
            card={card}
          />
        </>
      )}
    </CrusadeSheet>
  )
}

interface SectionProps {
  card: UnitCard
  choice: Choice
  change: (fields: Partial<Choice>) => void
}

function Traits({ card: { card, tables }, choice: { table, trait }, change }: SectionProps) {
  const chosen = rowWithId(BATTLE_TRAIT_TABLES, table)
  const held = traitsHeld(card)
  // The roll depends on the card as well as the table and may yield nothing. The earlier pick then
  // stays, and the button gets an empty list.
  const roll = () => {
    const rolled = rollTrait(table, card)
    if (rolled) change({ trait: rolled.name })
    return rolled ? [rolled] : []
  }
  // Changing the table clears the trait, because the two are saved together and the old name may
  // not be a row of the new table. A table that doesn't fit is only marked as such and can still
  // be chosen.
  return (
    <>
      <Labelled tone="muted" label={trc('dice', 'Table')}>
        <View style={styles.pills}>
          {tables.map(({ id, fits }) => (
            <Pill
              key={id}
              label={tg(rowWithId(BATTLE_TRAIT_TABLES, id)?.name ?? id)}
              sub={fits ? undefined : tr('Does not fit')}
              on={id === table}
              onPress={() => change({ table: id, trait: undefined })}
            />
          ))}
        </View>
        {chosen && (
          <Text variant="caption" tone="muted">
            {tg(chosen.note)}
          </Text>
        )}
      </Labelled>
      <RollButton title={tr('Roll a D6')} picked={[trait]} onRoll={roll} />
      {chosen?.rows.map((rule) => (
        <RuleChoice
          key={rule.name}
          rule={rule}
          picked={rule.name === trait}
          held={takenRuleLabel(held.includes(rule.name))}
          onPick={() => change({ trait: rule.name })}
        />
      ))}
    </>
  )
}

interface ModificationsProps extends Omit<SectionProps, 'card'> {
  weapons: readonly ModifiableWeapon[]
}

function Modifications({ weapons, choice: { weapon, mods }, change }: ModificationsProps) {
  const roll = () => {
    // Faces count from 1 and rows from 0, so a face of 3 takes the row at index 2. A face without
    // a row is dropped by the empty array.
    const rolled = rollWeaponMods().flatMap((face) => WEAPON_MODIFICATIONS[face - 1] ?? [])
    // A roll replaces the earlier picks instead of adding to them, which keeps the count within
    // two.
    change({ mods: rolled.map(({ name }) => name) })
    return rolled
  }
  // Doesn't check the limit itself; the rows below are barred once two are picked.
  const toggle = (name: string) =>
    change({ mods: mods.includes(name) ? mods.filter((other) => other !== name) : [...mods, name] })
  // A weapon that is already modified stays visible but can't be pressed. One that isn't carried
  // is only marked and can still be picked.
  return (
    <>
      <Labelled tone="muted" label={tr('Weapon')}>
        {weapons.length === 0 && (
          <Text variant="caption" tone="muted">
            {tr('This unit’s datasheet lists no weapon to modify.')}
          </Text>
        )}
        <View style={styles.pills}>
          {weapons.map(({ name, modified, carried }) => (
            <Pill
              key={name}
              label={tg(name)}
              sub={modified ? tr('Already modified') : carried ? undefined : tr('Not carried')}
              disabled={modified}
              on={name === weapon}
              onPress={() => change({ weapon: name })}
            />
          ))}
        </View>
        <Text variant="caption" tone="muted">
          {tr(
            'The CHARACTER or champion carries it when the unit has one; a weapon an Enhancement or Relic replaced cannot be modified.',
          )}
        </Text>
      </Labelled>
      <Labelled tone="muted" label={tr('Two Modifications')}>
        <RollButton title={tr('Roll 2D6')} picked={mods} onRoll={roll} />
        {WEAPON_MODIFICATIONS.map((rule) => {
          const picked = mods.includes(rule.name)
          // With two picked, the other rows are barred while the picked ones stay free, so the
          // player can take one back and choose another.
          return (
            <RuleChoice
              key={rule.name}
              rule={rule}
              picked={picked}
              barred={!picked && mods.length >= 2}
              onPick={() => toggle(rule.name)}
            />
          )
        })}
      </Labelled>
    </>
  )
}

interface RelicsProps extends SectionProps {
  held: ReadonlySet<string>
  barred: ReadonlyMap<string, string>
}

const Relics = ({ card, choice: { relic }, change, held, barred }: RelicsProps) =>
  RELIC_TIERS.map(({ id, name, points }) => {
    // A reason that applies to the whole tier. It is shown once above the relics and bars each of
    // them.
    const tierBarred = card.relicTiers.find((tier) => tier.id === id)?.barred
    return (
      <Labelled key={id} tone="muted" label={`${tg(name)} · +${points}`}>
        {tierBarred && (
          <Text variant="caption" tone="muted">
            {tr(tierBarred)}
          </Text>
        )}
        {CRUSADE_RELICS.filter(({ tier }) => tier === id).map((rule) => {
          const taken = held.has(rule.name)
          const reason = barred.get(rule.name)
          // Either the tier or the relic's own reason bars the row. The relic's reason is passed
          // on only when nothing else explains the state: a tier's reason already stands above,
          // and a relic in the force has its own label.
          return (
            <RuleChoice
              key={rule.name}
              rule={rule}
              picked={rule.name === relic}
              held={taken ? tr('In the force already') : undefined}
              barred={tierBarred !== undefined || reason !== undefined}
              reason={tierBarred || taken ? undefined : reason}
              onPick={() => change({ relic: rule.name })}
            />
          )
        })}
      </Labelled>
    )
  })

const styles = themedSheet(() => ({ pills: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two } }))
