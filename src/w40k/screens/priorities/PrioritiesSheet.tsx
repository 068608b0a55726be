/*
 * Draws the dialog in which a player drags rows into order or hides them, for one phase of one
 * player's turn at a time. The chosen turn, phase and faction are state of the outer component,
 * which passes them down; the rows come from the preview functions and the saved settings from the
 * priority store. Each move or toggle goes straight to that store, and its hook supplies the
 * settings to both the list and the faction chips. Nothing waits for the Done button, which just
 * closes the sheet.
 */
import { useMemo, useState } from 'react'
import { ScrollView, View } from 'react-native'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { FactionList, Factions } from '@/theme/factionThemes'
import { Spacing } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { ArrangeList } from '@/ui/arrange/ArrangeList'
import { HeldRow } from '@/ui/arrange/HeldRow'
import { Chip } from '@/ui/Chip'
import { Dialog } from '@/ui/Dialog'
import { Segments } from '@/ui/Segments'
import { SheetHeader } from '@/ui/SheetHeader'
import { type SheetController, SheetHost } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { useShortScreen } from '@/ui/useLargeText'
import {
  dropOpponentOrder,
  hideRowPriority,
  moveRowPriority,
  showRowPriority,
  startOpponentOrder,
  useRowPriorities,
} from '@/w40k/battle/engine/priorityStore'
import { phaseLabel } from '@/w40k/battle/rules/rows/phaseTexts'
import { hasOwnOrder, priorityView } from '@/w40k/battle/rules/rows/rowPriorities'
import type { PhaseId } from '@/w40k/data/phases'
import type { Roster } from '@/w40k/lists/records'
import {
  arrangePreview,
  PREVIEW_PHASES,
  type PreviewTurn,
  previewForce,
  previewList,
  previewRows,
} from './preview'

interface PrioritiesSheetProps {
  of: SheetController<'priorities'>
  /**
   * Without a roster there are no rows to arrange, but the choice of faction is still drawn.
   */
  roster?: Roster
  accent: string
  /** Id of the opponent's faction, if the sheet is opened in a battle. */
  opponent?: string
}

/**
 * An id that Factions does not hold is used as the name itself, so a saved order for such a
 * faction still gets a label.
 */
const factionName = (id: string) => tg(Factions[id]?.name ?? id)

/**
 * Lets the player order and hide the rows that the tracker shows in each phase, for all opponents or against one
 * faction. The sheet reopens as it was left.
 */
export function PrioritiesSheet({ of: sheet, roster, accent, opponent }: PrioritiesSheetProps) {
  const priorities = useRowPriorities()
  const [turn, setTurn] = useState<PreviewTurn>('mine')
  const [phase, setPhase] = useState<PhaseId>('command')
  // Starts at the opponent only if an order against that faction already exists, otherwise at
  // undefined, which stands for every opponent. React ignores the argument after the first render,
  // so a later change of opponent does not switch the selection.
  const [against, setAgainst] = useState(hasOwnOrder(priorities, opponent) ? opponent : undefined)
  // Held here and not in the list, because the scroll view around the whole sheet must also stand
  // still while a row is dragged.
  const [dragging, setDragging] = useState(false)
  const isLow = useShortScreen(LOW_WINDOW_HEIGHT)
  // The same elements go either into a scroll view or straight into the dialog. The key on the
  // rows joins turn and phase, for example mine:command, so React builds that part anew on a
  // switch and no state below it carries over to another phase.
  const parts = (
    <>
      <SheetHeader
        eyebrow={tr('BATTLE')}
        title={tr('Arrange Every Phase')}
        caption={roster?.name}
        accent={accent}
      />
      <Segments
        tabs
        accent={accent}
        options={[
          { value: 'mine', label: tr('YOUR TURN') },
          { value: 'theirs', label: tr('THEIR TURN') },
        ]}
        value={turn}
        onChange={setTurn}
      />
      <View style={CHIPS}>
        {PREVIEW_PHASES.map((id) => (
          <Chip
            small
            key={id}
            role="radio"
            accent={accent}
            label={phaseLabel(id)}
            on={id === phase}
            onPress={() => setPhase(id)}
          />
        ))}
      </View>
      {roster ? (
        <Rows
          key={`${turn}:${phase}`}
          {...{ roster, turn, phase, against, accent, dragging }}
          onDragging={setDragging}
        />
      ) : (
        <Nothing />
      )}
      <Against {...{ opponent, against, accent }} onAgainst={setAgainst} />
    </>
  )
  // On a low window all the parts scroll as one, while the Done button stays outside the scroll
  // view and does not move with them.
  return (
    <SheetHost of={sheet}>
      {(_, isOpen) => (
        <Dialog visible={isOpen} onClose={sheet.close} testID="priorities">
          {isLow ? (
            <ScrollView scrollEnabled={!dragging} contentContainerStyle={PARTS}>
              {parts}
            </ScrollView>
          ) : (
            parts
          )}
          <AccentButton fullWidth accentColor={accent} title={tr('Done')} onPress={sheet.close} />
        </Dialog>
      )}
    </SheetHost>
  )
}

const Nothing = () => <Text tone="muted">{tr('Nothing to arrange in this phase.')}</Text>

interface RowsProps {
  roster: Roster
  turn: PreviewTurn
  phase: PhaseId
  /**
   * Undefined means the order for every opponent, not a missing value.
   */
  against?: string
  accent: string
  dragging: boolean
  onDragging: (dragging: boolean) => void
}

function Rows({ roster, turn, phase, against, accent, dragging, onDragging }: RowsProps) {
  const priorities = useRowPriorities()
  // Must use the same limit as the sheet. If the two disagreed, the list would either scroll
  // inside another scroll view or lose its height limit with nothing around it to scroll.
  const isLow = useShortScreen(LOW_WINDOW_HEIGHT)
  // Depends on army, phase and turn but not on the priorities, so a move or toggle rearranges the
  // same row objects without gathering them again.
  const rows = useMemo(() => previewRows(previewForce(roster), phase, turn), [roster, phase, turn])
  const list = previewList(roster)
  const arranged = arrangePreview(rows, priorityView(priorities, against), list)
  if (!arranged.length) return <Nothing />

  /**
   * Applies a change to the rows. The first change for games against one faction creates a separate order for those
   * games.
   */
  const edit = (change: () => void) => {
    // Comes before the change, so that the separate order is there when the change is applied.
    if (against !== undefined) startOpponentOrder(against)
    change()
  }
  const move = (key: string, to: number) => {
    // The list reports the key of the dragged row and its new index, so the old index is looked up
    // here. With keys a, b, c, dragging c to the top gives from 2 and to 0.
    const from = arranged.findIndex((entry) => entry.key === key)
    // The whole displayed order goes along, hidden rows included, because both indices count
    // positions in it.
    const order = arranged.map(({ row }) => row)
    edit(() => moveRowPriority(list, order, from, to, against))
  }
  return (
    <>
      <Text variant="label" tone="muted" style={SHOWN}>
        {tr('SHOWN')}
      </Text>
      <ScrollView style={isLow ? WHOLE : SCROLL} scrollEnabled={!dragging}>
        <ArrangeList
          gap={Spacing.one}
          onDragging={onDragging}
          onMove={move}
          items={arranged.map(({ key, row, hidden }) => ({
            key,
            node: (hold) => (
              <HeldRow
                hold={hold}
                title={tgRule(row.name)}
                note={row.unit && tg(row.unit)}
                shown={!hidden}
                accent={accent}
                onToggle={() => edit(() => (hidden ? showRowPriority : hideRowPriority)(list, row, against))}
              />
            ),
          }))}
        />
      </ScrollView>
    </>
  )
}

interface AgainstProps {
  opponent?: string
  against?: string
  accent: string
  onAgainst: (faction: string | undefined) => void
}

/** Lets the player choose whether the row order is for every opponent or for one faction. */
function Against({ opponent, against, accent, onAgainst }: AgainstProps) {
  const priorities = useRowPriorities()
  const [choosing, setChoosing] = useState(false)
  const [dropping, setDropping] = useState(false)
  // The selected faction is added last because it may have no saved order yet and still needs a
  // chip. The set keeps the first of any duplicates: opponent orks, saved orks and chaos-knights,
  // selected chaos-knights gives orks, chaos-knights.
  const listed = [opponent, ...Object.keys(priorities.vs ?? {}), against]
  const factions = [...new Set(listed)].filter((id) => id !== undefined)
  const isOwn = hasOwnOrder(priorities, against)
  // A switch also calls off a removal that awaits its second press, so that press cannot hit the
  // newly selected faction.
  const choose = (faction: string | undefined) => {
    onAgainst(faction)
    setChoosing(false)
    setDropping(false)
  }
  // An undefined id makes the chip for every opponent, which is lit while against is undefined
  // too.
  const chip = (id: string | undefined, label: string) => (
    <Chip
      small
      key={id ?? ''}
      role="radio"
      accent={accent}
      label={label}
      on={id === against}
      onPress={() => choose(id)}
    />
  )
  const faction = against === undefined ? '' : factionName(against)
  // Leaves the faction selected; without an order of its own, the note then says that the usual
  // order applies for now.
  const drop = () => {
    if (against !== undefined) dropOpponentOrder(against)
    setDropping(false)
  }
  const note = () => {
    if (against === undefined)
      return tr('Your usual order: every opponent without an order of its own uses it.')
    // A faction can be selected without having its own order. Selecting it saves nothing; the
    // first edit does.
    return isOwn
      ? tr('Only against {faction}: every battle against them uses this order.', { faction })
      : tr(
          'Your usual order for now. Move or hide a row to start one only for {faction}; the usual order stays as it is.',
          { faction },
        )
  }
  // Removal takes two presses of the same button: the first swaps the note for a warning and adds
  // Cancel, the second calls drop. The picker leaves out factions that already have a chip.
  return (
    <View style={AGAINST}>
      <Text variant="label" tone="secondary">
        {tr('Against')}
      </Text>
      <View style={CHIPS}>
        {chip(undefined, tr('Every Opponent'))}
        {factions.map((id) => chip(id, `${hasOwnOrder(priorities, id) ? '● ' : ''}${factionName(id)}`))}
        <Chip
          small
          accent={accent}
          label={tr('Choose Faction')}
          on={choosing}
          onPress={() => setChoosing(!choosing)}
        />
      </View>
      {choosing && (
        <ScrollView style={FACTIONS} contentContainerStyle={CHIPS}>
          {FactionList.filter(({ id }) => !factions.includes(id)).map(({ id }) => chip(id, factionName(id)))}
        </ScrollView>
      )}
      <Text variant="caption" tone="muted">
        {dropping ? tr('The order you set against {faction} is removed.', { faction }) : note()}
      </Text>
      {isOwn && (
        <View style={CHIPS}>
          {dropping && (
            <AccentButton size="sm" variant="ghost" title={tr('Cancel')} onPress={() => setDropping(false)} />
          )}
          <AccentButton
            size="sm"
            variant={dropping ? 'solid' : 'outline'}
            accentColor={accent}
            title={tr('Use My Usual Order')}
            onPress={dropping ? drop : () => setDropping(true)}
          />
        </View>
      )}
    </View>
  )
}

const CHIPS = { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one + 2 } as const
/** Window height below which fewer than two rows would fit between the other controls. */
const LOW_WINDOW_HEIGHT = 700
const PARTS = { gap: Spacing.three }
/**
 * As tall as its rows up to 360, after which the list scrolls by itself.
 */
const SCROLL = { flexShrink: 1, flexGrow: 0, maxHeight: 360 }
/** On a low screen, the list scrolls together with everything around it. */
const WHOLE = { flexShrink: 0, flexGrow: 0 }
const FACTIONS = { flexGrow: 0, maxHeight: 130 }
const AGAINST = { gap: Spacing.one + 2 }
const SHOWN = { textAlign: 'right' } as const
