/*
 * Lets the player set the opponent's faction, detachments and disposition for a battle in three
 * picker sheets. Every choice is written through change from useChangeSetup, and the rows read
 * their state back through useSetup, so the sheets keep no state of their own. Picking a faction
 * or a disposition closes the sheet, while picking a detachment leaves it open and redraws the
 * offers from the new setup.
 */
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { FactionList } from '@/theme/factionThemes'
import { PickerRow, PickerSheet, type SheetProps } from '@/ui/PickerSheet'
import { SheetEyebrow } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { withOpponentFaction } from '@/w40k/battle/setup/choices'
import {
  opponentDetachmentOffers,
  opponentDispositionChoices,
  toggledOpponentDetachments,
} from '@/w40k/battle/setup/opponent'
import { playRulesOfSetup } from '@/w40k/battle/setup/setup'
import { objectivesLabel } from '@/w40k/data/missions'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { useSideColours } from '../SideColours'

/**
 * Copied before sorting, because sort works in place and would otherwise reorder the shared
 * FactionList for everything else that reads it.
 */
const BY_NAME = [...FactionList].sort((a, b) => a.name.localeCompare(b.name))

export const OpponentFactionPicker = (props: SheetProps) => (
  <PickerSheet {...props} eyebrow={tr('BATTLE SETUP · OPPONENT')} title={tr('Opponent Faction')}>
    <FactionRows onClose={props.onClose} />
  </PickerSheet>
)

function FactionRows({ onClose }: Pick<SheetProps, 'onClose'>) {
  const change = useChangeSetup()
  const pick = (factionId: string) => {
    // Goes through withOpponentFaction instead of writing the id alone, so that function decides
    // how the other choices follow a new faction. The "Unknown / None" row passes an empty id down
    // the same path.
    change(({ choices }) => withOpponentFaction(choices, factionId))
    onClose()
  }
  return (
    <>
      <PickerRow label={tr('Unknown / None')} onPress={() => pick('')} />
      {BY_NAME.map(({ id, name, accent }) => (
        <PickerRow key={id} label={tg(name)} colour={accent} onPress={() => pick(id)} />
      ))}
    </>
  )
}

/** Stays open after a choice, so that several detachments can be picked. */
export function OpponentDetachmentPicker(props: SheetProps) {
  const { accent } = useSideColours().opponent
  return (
    <PickerSheet
      {...props}
      several
      accent={accent}
      eyebrow={tr('BATTLE SETUP · OPPONENT')}
      title={tr('Opponent Detachment(s)')}
    >
      <Detachments />
    </PickerSheet>
  )
}

function Detachments() {
  const { accent } = useSideColours().opponent
  const change = useChangeSetup()
  // Takes the whole setup because both the offers and the play rules are worked out from it. A tap
  // on a row changes the setup, and the chosen and locked flags and the used DP are then computed
  // afresh.
  const setup = useSetup((whole) => whole)
  const { offers, used } = opponentDetachmentOffers(setup)
  // When the play rules don't show DP, both the total at the top and the cost on each row are left
  // out. With DP shown, a locked row says "NO DP" in place of its cost, and a detachment without a
  // cost counts as 0.
  const { showDp } = playRulesOfSetup(setup).detachments
  if (!offers.length) return <Text tone="muted">{tr('No detachments for this faction.')}</Text>
  return (
    <>
      {showDp && <SheetEyebrow accent={accent} label={tr('{dp} DP', { dp: used })} />}
      {offers.map(({ detachment, chosen, locked }) => (
        <PickerRow
          key={detachment.name}
          label={tg(detachment.name)}
          sub={objectivesLabel(detachment)}
          subLines={2}
          colour={chosen ? accent : undefined}
          chosen={chosen}
          locked={locked}
          right={
            showDp && (
              <Text variant="label" tone="muted" color={chosen ? accent : undefined}>
                {locked ? tr('NO DP') : tr('{dp} DP', { dp: detachment.dp ?? 0 })}
              </Text>
            )
          }
          onPress={() =>
            change((now) => ({
              ...now.choices,
              opponentDetachments: toggledOpponentDetachments(now, detachment.name),
            }))
          }
        />
      ))}
    </>
  )
}

/** A tap on the chosen disposition deselects it. */
export function OpponentDispositionPicker(props: SheetProps) {
  const { accent } = useSideColours().opponent
  const change = useChangeSetup()
  // The names are joined into one string because equal strings compare as equal, whereas a new
  // array differs from the last one on every run of the selector. The rows split it again on the
  // same character, so a disposition name must not contain "|".
  const { offered, chosen } = useSetup((setup) => ({
    offered: opponentDispositionChoices(setup).join('|'),
    chosen: setup.choices.opponentDisposition,
  }))
  return (
    <PickerSheet
      {...props}
      accent={accent}
      eyebrow={tr('OPPONENT · MISSION')}
      title={tr('Force Disposition')}
    >
      {offered.split('|').map((name) => (
        <PickerRow
          key={name}
          label={tg(name)}
          colour={name === chosen ? accent : undefined}
          chosen={name === chosen}
          onPress={() => {
            // No choice is stored as an empty string here, not as undefined.
            change({ opponentDisposition: name === chosen ? '' : name })
            props.onClose()
          }}
        />
      ))}
    </PickerSheet>
  )
}
