/*
 * Lets the reactive side pick a unit to make a reaction, and afterwards settles a reaction that
 * depends on a check. The first sheet prices the reaction for each unit and declares it through
 * the battle store, which may still refuse. If the reaction has costOnPass set, the second sheet
 * opens with the priced reaction and the chosen row. The points are already spent by then, so a
 * pass changes nothing and a failure refunds them.
 */
import { useState } from 'react'
import { capital } from '@/basics/names'
import { RulesText } from '@/datasheets/RulesText'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Notice } from '@/ui/Notice'
import { PickerSheet } from '@/ui/PickerSheet'
import {
  availableReactionHelp,
  type PricedReaction,
  pricedReactionFor,
  reactionDiscountNote,
  reactionHelpNote,
} from '../../battle/reactionCosts'
import {
  cortexControllerReminder,
  declarationRefusal,
  hasCortexController,
  riteRefusal,
} from '../../battle/reactions'
import { refund } from '../../battle/session'
import { type HH3BattleUnitRow, unitConditionOf } from '../../battle/units'
import { hh3Battle } from '../../battle/useHH3Battle'
import { superHeavyReminder } from '../../battle/vehicles'
import type { HH3Reaction } from '../../data/records'
import { nameOf, unitTitleOf } from './changes'
import { Caption, SelectableRow, UnitsByForce } from './parts'
import { type RoundView, useSidesAtSheetOpening } from './view'

interface DeclareReactionSheetProps {
  view: RoundView
  reaction: HH3Reaction
  visible: boolean
  onClose: () => void
}

/** Sheet for choosing the unit that makes a reaction. */
export function DeclareReactionSheet({ view, reaction, visible, onClose }: DeclareReactionSheetProps) {
  const { data, session, themes, units, place, sheets } = view
  // Theme, rows and ledger all hang on this one side, so the units offered and the points they
  // draw on belong to the same force.
  const { reactive } = useSidesAtSheetOpening(view)
  const { accent } = themes[reactive]
  const [refused, setRefused] = useState<string>()
  const rows = units[reactive].filter(({ key }) => !unitConditionOf(session, key).destroyed)
  // One undestroyed unit with a controller is enough for the whole side. The search uses the
  // filtered rows, so a destroyed unit no longer counts.
  const controller = rows.some(hasCortexController)
  const ledger = session.ledgers[reactive]
  // A free reaction has no price to lower, so no help is offered for it.
  const helps = reaction.cost > 0 ? availableReactionHelp(rows, ledger) : []
  const [helper, setHelper] = useState<string>()
  // The choice is kept as a rule name and looked up again on every render. If the help is no
  // longer available, the lookup gives undefined and the prices are worked out without it, though
  // the name is still in state.
  const help = helps.find(({ rule }) => rule === helper)
  const declare = (row: HH3BattleUnitRow, priced: PricedReaction) => {
    // The reaction may be refused, since another phone may have spent the points meanwhile.
    const refusal = hh3Battle.declare(priced, row.key, nameOf(row))
    // Setting this on success as well clears the notice left by an earlier refusal. A refused
    // declaration leaves the sheet open, so that another unit can be tried.
    setRefused(refusal)
    if (refusal !== undefined) return
    onClose()
    // The check sheet gets the priced reaction, not the plain one, so a refund works from the
    // price that was declared.
    if (reaction.costOnPass) sheets.check.way({ reaction: priced, row }).onPress()
  }
  return (
    <PickerSheet
      visible={visible}
      onClose={onClose}
      eyebrow={tr('Declare Reaction')}
      title={tg(reaction.name)}
      accent={accent}
    >
      <RulesText text={reaction.effect} />
      <Notice tone="danger" text={refused && capital(refused)} />
      {helps.map(({ rule }) => (
        <SelectableRow
          key={rule}
          title={tg(rule)}
          caption={reactionHelpNote()}
          held={rule === helper}
          tag={tr('Chosen')}
          accent={accent}
          onPress={() => setHelper(rule === helper ? undefined : rule)}
        />
      ))}
      <UnitsByForce rows={rows}>
        {(row) => {
          const { key, label, legion, flyer, gifts } = row
          const condition = unitConditionOf(session, key)
          const priced = pricedReactionFor(reaction, row, ledger, place.phase, help)
          const unit = { name: label, legion, flyer, gifts, controller, condition }
          // The rite's refusal goes first; the ledger and the unit's condition are examined only
          // if the rite allows the reaction.
          const refusal =
            riteRefusal(data.battle, reaction, row) ?? declarationRefusal(ledger, priced, key, unit)
          // A refusal takes the place of the reminders and the discount note in the caption, as
          // the first defined text wins. The row is also marked as refused.
          return (
            <SelectableRow
              title={unitTitleOf(row)}
              caption={
                refusal ??
                superHeavyReminder(row, reaction.name) ??
                cortexControllerReminder(row) ??
                reactionDiscountNote(priced)
              }
              refused={refusal !== undefined}
              accent={accent}
              onPress={() => declare(row, priced)}
            />
          )
        }}
      </UnitsByForce>
    </PickerSheet>
  )
}

interface ReactionCheckSheetProps extends DeclareReactionSheetProps {
  row: HH3BattleUnitRow
}

/** Asks whether the check for a reaction was passed. If it wasn't, the reaction point is refunded. */
export function ReactionCheckSheet({ view, reaction, row, visible, onClose }: ReactionCheckSheetProps) {
  const { accent } = view.themes[row.side]
  // The refund goes through the store like other battle changes. Closing the sheet in any other
  // way counts as a pass, because the passing row does nothing except close.
  const failed = () => {
    hh3Battle.change(refund(reaction, row.key, nameOf(row)))
    onClose()
  }
  return (
    <PickerSheet
      visible={visible}
      onClose={onClose}
      eyebrow={tr('Manifestation Check')}
      title={tg(reaction.name)}
      accent={accent}
    >
      <Caption>
        {tr('{label} makes the Manifestation Check. The point is spent only if it passes.', {
          label: unitTitleOf(row),
        })}
      </Caption>
      <SelectableRow
        title={tr('The check passed')}
        caption={tr('The point stays spent and the effect lands.')}
        accent={accent}
        onPress={onClose}
      />
      <SelectableRow
        title={tr('The check failed')}
        caption={tr('The point returns to the pool; the unit has still reacted this turn.')}
        accent={accent}
        onPress={failed}
      />
    </PickerSheet>
  )
}
