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
  reactionHelpNote,
  reactionPricedFor,
  reactionSavingNote,
} from '../../battle/reactionCosts'
import { controllerReminder, declarationRefusal, hasController, riteRefusal } from '../../battle/reactions'
import { refund } from '../../battle/session'
import { conditionOf, type HH3BattleUnitRow } from '../../battle/units'
import { hh3Battle } from '../../battle/useHH3Battle'
import { superHeavyReminder } from '../../battle/vehicles'
import type { HH3Reaction } from '../../data/records'
import { nameOf, unitTitleOf } from './changes'
import { Caption, MarkRow, UnitsByForce } from './parts'
import { type RoundView, useSidesAtOpening } from './view'

interface DeclareSheetProps {
  view: RoundView
  reaction: HH3Reaction
  visible: boolean
  onClose: () => void
}

/** Sheet for choosing the unit that makes a reaction. */
export function DeclareSheet({ view, reaction, visible, onClose }: DeclareSheetProps) {
  const { data, session, themes, units, place, sheets } = view
  const { reactive } = useSidesAtOpening(view)
  const { accent } = themes[reactive]
  const [refused, setRefused] = useState<string>()
  const rows = units[reactive].filter(({ key }) => !conditionOf(session, key).destroyed)
  const controller = rows.some(hasController)
  const ledger = session.ledgers[reactive]
  const helps = reaction.cost > 0 ? availableReactionHelp(rows, ledger) : []
  const [helper, setHelper] = useState<string>()
  const help = helps.find(({ rule }) => rule === helper)
  const declare = (row: HH3BattleUnitRow, priced: PricedReaction) => {
    // The reaction may be refused, since another phone may have spent the points meanwhile.
    const refusal = hh3Battle.declare(priced, row.key, nameOf(row))
    setRefused(refusal)
    if (refusal !== undefined) return
    onClose()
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
        <MarkRow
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
          const condition = conditionOf(session, key)
          const priced = reactionPricedFor(reaction, row, ledger, place.phase, help)
          const unit = { name: label, legion, flyer, gifts, controller, condition }
          const refusal =
            riteRefusal(data.battle, reaction, row) ?? declarationRefusal(ledger, priced, key, unit)
          return (
            <MarkRow
              title={unitTitleOf(row)}
              caption={
                refusal ??
                superHeavyReminder(row, reaction.name) ??
                controllerReminder(row) ??
                reactionSavingNote(priced)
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

interface CheckSheetProps extends DeclareSheetProps {
  row: HH3BattleUnitRow
}

/** Asks whether the check for a reaction was passed. If it wasn't, the reaction point is refunded. */
export function CheckSheet({ view, reaction, row, visible, onClose }: CheckSheetProps) {
  const { accent } = view.themes[row.side]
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
      <MarkRow
        title={tr('The check passed')}
        caption={tr('The point stays spent and the effect lands.')}
        accent={accent}
        onPress={onClose}
      />
      <MarkRow
        title={tr('The check failed')}
        caption={tr('The point returns to the pool; the unit has still reacted this turn.')}
        accent={accent}
        onPress={failed}
      />
    </PickerSheet>
  )
}
