/*
 * Offers the choices that belong to a pair in a doubles game: which disposition is played, and
 * which unit is the team warlord of either side. The options and the current choice are derived
 * from the setup by helpers, and a tap writes the new choice and closes the sheet. Tapping the
 * chosen row writes the same choice again, so nothing can be deselected here.
 */
import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { PickerRow, PickerSheet, type SheetProps } from '@/ui/PickerSheet'
import { myDisposition, myDispositionChoices } from '@/w40k/battle/setup/missions'
import {
  armiesOfSide,
  chosenWarlord,
  isSameUnit,
  teamWarlord,
  warlordName,
  warlordOptions,
  warlordOwner,
} from '@/w40k/battle/setup/pairs'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { useSideColours } from '../SideColours'

/** Lets the player choose which of the pair's two dispositions is played. */
export function TeamDispositionPicker(props: SheetProps) {
  const { accent } = useSideColours().me
  return (
    <PickerSheet
      {...props}
      accent={accent}
      eyebrow={tr('YOUR PAIR · MISSION')}
      title={tr('Force Disposition')}
    >
      <TeamDispositions accent={accent} onClose={props.onClose} />
    </PickerSheet>
  )
}

interface RowsProps extends Pick<SheetProps, 'onClose'> {
  accent: string
}

function TeamDispositions({ accent, onClose }: RowsProps) {
  const change = useChangeSetup()
  const setup = useSetup((whole) => whole)
  const partner = setup.choices.myPartnerArmy
  // Falls back in steps: the partner army's own display name if it isn't empty, then its
  // translated name, then a general wording when there is no partner army or it has no name.
  const partnerName = partner?.displayName || (partner && tg(partner.name)) || tr('Your partner')
  const played = myDisposition(setup)
  // A disposition equal to the one on the player's own list is captioned as the player's army, and
  // any other as the partner's. The marked row follows myDisposition, not the raw teamDisposition
  // choice.
  return myDispositionChoices(setup).map((name) => (
    <PickerRow
      key={name}
      label={tg(name)}
      sub={name === setup.list?.disposition ? tr('Your army') : partnerName}
      colour={name === played ? accent : undefined}
      chosen={name === played}
      onPress={() => {
        change({ teamDisposition: name })
        onClose()
      }}
    />
  ))
}

export function TeamWarlordPicker({ side, ...props }: SheetProps & { side: Side }) {
  const { accent } = useSideColours()[side]
  return (
    <PickerSheet
      {...props}
      accent={accent}
      eyebrow={side === 'me' ? tr('YOUR PAIR · WARLORD') : tr('THEIR PAIR · WARLORD')}
      title={tr('Team Warlord')}
    >
      <Warlords side={side} accent={accent} onClose={props.onClose} />
    </PickerSheet>
  )
}

function Warlords({ side, accent, onClose }: RowsProps & { side: Side }) {
  const change = useChangeSetup()
  const pair = useSetup((setup) => armiesOfSide(setup, side))
  // The stored choice is passed through teamWarlord together with the pair, so the marked row is
  // what that function settles on for these armies and not simply what was stored.
  const current = teamWarlord(
    pair,
    useSetup((setup) => chosenWarlord(setup, side)),
  )
  const own = useSetup((setup) => setup.list)
  return warlordOptions(pair).map((option) => {
    const { uid, list } = option
    // Compared with isSameUnit, as the option and the current warlord need not be the same object.
    const chosen = isSameUnit(option, current)
    return (
      <PickerRow
        key={`${list} ${uid}`}
        label={warlordName(own, option)}
        sub={warlordOwner(pair, side, option)}
        colour={chosen ? accent : undefined}
        chosen={chosen}
        onPress={() => {
          // Each side has its own field in the choices. Only uid and list are stored, the two
          // values that also make up the row key, and the rest of the option is left behind.
          change(side === 'me' ? { teamWarlord: { uid, list } } : { oppTeamWarlord: { uid, list } })
          onClose()
        }}
      />
    )
  })
}
