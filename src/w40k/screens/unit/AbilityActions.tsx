/*
 * Works out which actions an ability offers in a battle and draws their controls: recording a
 * limited use, claiming command points and spawning units. `useLimitedUse` finds the target and
 * its used state, and the caller hands the result to `LimitedUse`, so it can also style the
 * ability by it. Claims and spawns are looked up from the sheet by the ability's name. The
 * components hold no state: they read it from the battle engine through selectors and change it
 * through the engine's actions.
 */
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { bonusUsed } from '@/w40k/battle/rules/ledger'
import { rowUseTarget } from '@/w40k/battle/rules/rows/activations'
import { unitTriggeredCp } from '@/w40k/battle/rules/rows/cpSources'
import { claimableCpGrant } from '@/w40k/datasheets/derived/cpClaims'
import type { BattlegearItem } from '@/w40k/datasheets/derived/records'
import { UseToggle } from '../shared/UseToggle'
import { type ShownDatasheet, unitsCreatedBy } from './sheet'

// What players do with an ability on the sheet of a unit in battle.

type Ability = Parameters<typeof rowUseTarget>[0]

/**
 * Turns a piece of wargear into an ability, so that its use can be recorded for the unit that has it. Undefined if
 * several units on the sheet have it, such as a squad and its Leader.
 */
export function gearAbility({ view }: ShownDatasheet, { name, text }: BattlegearItem): Ability | undefined {
  const carries = view.members.map(({ state }) => state.battlegear.some((item) => item.name === name))
  const memberIdx = carries.indexOf(true)
  // The first and the last match are the same only if exactly one member has the item. [false,
  // true, false] gives member 1, while [true, true] gives 0 and 1, so the result is undefined.
  // Without a match, the index is -1.
  return memberIdx >= 0 && memberIdx === carries.lastIndexOf(true)
    ? { name, description: text, memberIdx }
    : undefined
}

/** Who uses the ability, and whether it has been used up; undefined if it can be used at will. */
export function useLimitedUse({ play, view }: ShownDatasheet, ability: Ability | undefined) {
  const target = play.reads && ability ? rowUseTarget(ability, view.members, play.list) : null
  // The hook has to run on each render, even without a target, so the selector then returns fixed
  // values.
  const { used, pieces } = useBattleEngine((engine) => {
    if (!target || !ability) return { used: false, pieces: '' }
    // Both questions must identify the ability by the same side, unit, name and text that
    // `LimitedUse` passes when it toggles the use.
    const asked = [play.side, target.uid, ability.name, ability.description] as const
    return { used: engine.unitAbilityUsed(...asked), pieces: engine.unitPiecesUsed(...asked) }
  })
  // Someone who can't record the use sees the control only once the ability has been used.
  return target && ability && (play.writes || used) ? { target, used, pieces, ability } : undefined
}

interface LimitedUseProps {
  sheet: ShownDatasheet
  use: ReturnType<typeof useLimitedUse>
}

export function LimitedUse({ sheet: { play }, use }: LimitedUseProps) {
  const { accent } = useFactionTheme().faction
  const toggle = useBattleEngine((engine) => engine.toggleUnitAbilityUsed)
  if (!use) return null
  const { target, used, pieces, ability } = use
  const { name, description: text } = ability
  return (
    <UseToggle
      name={name}
      used={used}
      pieces={pieces}
      writes={play.writes}
      per={target.limit.kind}
      accent={accent}
      onPress={() => toggle(play.side, { uid: target.uid, name: target.name }, { name, text })}
    />
  )
}

// ---- Command points ----

/** The command points that the player can claim for the ability. */
export function claimableCpOf({ play, view, edition, list }: ShownDatasheet, ability: string) {
  if (!play.own) return undefined
  // Without a list there is nothing to check, so a Warlord is assumed. With one, a unit in it must
  // be marked as the Warlord.
  const hasWarlord = !list || list.units.some(({ warlord }) => warlord)
  return claimableCpGrant(view, ability, (factionId, unit) =>
    unitTriggeredCp(edition, factionId, unit, hasWarlord),
  )
}

export function ClaimCommandPointsButton({ sheet, ability }: { sheet: ShownDatasheet; ability: string }) {
  const { accent } = useFactionTheme().faction
  const claim = claimableCpOf(sheet, ability)
  // The log is asked about the player and the round, not about this ability. A bonus claimed
  // through one ability therefore disables the button of the others until the round changes. 'me'
  // is enough, as only the player's own units offer a claim.
  const { taken, claimAbilityCp } = useBattleEngine(({ session, claimAbilityCp }) => ({
    taken: session !== null && bonusUsed(session.cpLog, 'me', session.round),
    claimAbilityCp,
  }))
  if (!claim) return null
  const { grant, unitName } = claim
  return (
    <AccentButton
      fullWidth
      size="sm"
      variant="outline"
      left={<Icon name="spark" size={13} color={accent} />}
      title={taken ? tr('BONUS CP USED THIS ROUND') : tr('GAIN +{amount} CP', { amount: grant.amount })}
      disabled={taken}
      onPress={() => claimAbilityCp(`${unitName}: ${grant.ability}`, grant.amount)}
    />
  )
}

// ---- New units ----

export function SpawnButtons({ sheet, ability }: { sheet: ShownDatasheet; ability: string }) {
  const { accent } = useFactionTheme().faction
  const { play } = sheet
  const { spawnedUnits, spawnUnit } = useBattleEngine(({ spawnedUnits, spawnUnit }) => ({
    spawnedUnits,
    spawnUnit,
  }))
  // An ability that creates no units gives an empty array, so nothing is drawn.
  return unitsCreatedBy(sheet, ability).map(({ key, factionId, unitId, data, by }) => {
    const name = tg(data.name)
    // Counts by side and unit, whichever ability the units came from. With 2 of them the title
    // ends in "(2 ON THE TABLE)"; with 0 it has no count.
    const n = spawnedUnits.filter((spawned) => spawned.side === play.side && spawned.unitId === unitId).length
    const values = { name: name.toUpperCase(), n }
    return (
      <AccentButton
        key={key}
        fullWidth
        size="sm"
        variant="outline"
        left={<Icon name="spark" size={13} color={accent} />}
        title={n ? tr('SPAWN {name} ({n} ON THE TABLE)', values) : tr('SPAWN {name}', values)}
        accessibilityLabel={tr('Spawn {name}', { name })}
        onPress={() => spawnUnit(play.side, factionId, unitId, data.name, by.ru?.uid ?? '', by.unit.name)}
      />
    )
  })
}
