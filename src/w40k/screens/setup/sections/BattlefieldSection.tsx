/*
 * Shows the battlefield in the setup and lets the players choose it. The type of game decides on
 * the panels: a `kotc` game has a switch between its arena and another table, Combat Patrol has
 * layouts of its own, and other games use those of the two dispositions. Both layout panels leave
 * the choice and the map to `Layouts`, but save the chosen letter in the setup themselves, since
 * each also keeps track of a random pick: Combat Patrol as a die in the setup, the other only in
 * its own state.
 */
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { FieldButton } from '@/ui/FieldButton'
import { HeaderAction } from '@/ui/HeaderAction'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { Segments } from '@/ui/Segments'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { KOTC_SETUP_LINES } from '@/w40k/battle/rules/formats/kotcBattle'
import { PATROL_SETUP_LINES, rollLayout } from '@/w40k/battle/rules/formats/patrolBattle'
import { layoutShown, layoutsToChoose, playsInArena } from '@/w40k/battle/setup/battlefield'
import { playedGameType } from '@/w40k/battle/setup/setup'
import {
  allMatchups,
  arenaBoard,
  arenaSideColours,
  layoutBoard,
  randomLayoutVariant,
  type TerrainLayout,
  warmLayoutSvg,
} from '@/w40k/boards'
import { BoardMap } from '../board/BoardMap'
import { PairingPicker } from '../pickers/PairingPicker'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { useSideColours } from '../SideColours'
import { sectionStyle } from './sectionStyle'

export function BattlefieldSection() {
  const { game, inArena } = useSetup((setup) => ({
    game: playedGameType(setup),
    inArena: playsInArena(setup),
  }))
  // A `kotc` game at another table gets two panels, the switch and the paired layouts. In the
  // arena, the switch comes with the arena's map, and there are no layouts to choose.
  return (
    <>
      {game === 'kotc' && <Colosseum inArena={inArena} />}
      {game === 'combat-patrol' ? <PatrolLayouts /> : !inArena && <PairedLayouts />}
    </>
  )
}

function Colosseum({ inArena }: { inArena: boolean }) {
  const { accent } = useSideColours().me
  const change = useChangeSetup()
  return (
    <Panel title={tr('Battlefield')}>
      <View style={sectionStyle}>
        <Segments
          options={[
            { value: 'colosseum', label: tr('Colosseum') },
            { value: 'other', label: tr('Other table') },
          ]}
          value={inArena ? 'colosseum' : 'other'}
          accent={accent}
          onChange={(kotcTable) => change({ kotcTable })}
        />
        {inArena ? (
          <Arena />
        ) : (
          <Text variant="caption" tone="muted">
            {tr(KOTC_SETUP_LINES.otherTable)}
          </Text>
        )}
      </View>
    </Panel>
  )
}

function Arena() {
  const { mode } = useFactionTheme()
  const { me, opponent } = useSideColours()
  const defender = useSetup(({ choices }) => choices.defender)
  // Only the colours are taken out, so the board below is rebuilt when a colour changes and not
  // whenever the objects around them are new.
  const [mine, theirs] = [me.accent, opponent.accent]
  const board = useMemo(
    () => arenaBoard({ mode, ...arenaSideColours({ mine, theirs, defender, mode }) }),
    [mode, mine, theirs, defender],
  )
  return <BoardMap board={board} captions={[tr('Tap the map to enlarge'), tr(KOTC_SETUP_LINES.arenaGuide)]} />
}

/** Lets the players choose one of Combat Patrol's terrain layouts, or roll for it. */
function PatrolLayouts() {
  const change = useChangeSetup()
  const layouts = useSetup(layoutsToChoose)
  const { letter, die, isRunning } = useSetup(({ choices, battle }) => ({
    letter: choices.terrainLayout,
    die: choices.layoutRoll,
    isRunning: battle !== null,
  }))
  const roll = () => {
    // The die is saved in the same change as its layout, so the sentence about the roll can't name
    // a die that belongs to another layout. A choice by hand clears the die for the same reason.
    const rolled = rollLayout()
    change({ terrainLayout: rolled.layout, layoutRoll: rolled.die })
  }
  return (
    <Panel title={tr('Terrain Layout')} headerRight={!isRunning && <LayoutDie onPress={roll} />}>
      <View style={sectionStyle}>
        <Layouts
          layouts={layouts}
          said={die ? tr(PATROL_SETUP_LINES.rolled, { die, v: letter }) : ''}
          onChoose={(terrainLayout) => change({ terrainLayout, layoutRoll: undefined })}
        />
        <Text variant="caption" tone="muted">
          {tr(PATROL_SETUP_LINES.table)}
        </Text>
      </View>
    </Panel>
  )
}

/** Lets the players choose one of the terrain layouts that belong to their dispositions. */
function PairedLayouts() {
  const change = useChangeSetup()
  // Kept in this panel and not in the setup, since it only says which layouts to look at while the
  // dispositions aren't both known.
  const [pairing, setPairing] = useState('')
  // The letter alone wouldn't prove a roll, as the same letter can exist in another pairing. So
  // the layouts it was picked from are remembered with it.
  const [rolled, setRolled] = useState<{ letter: string; among: string }>()
  // Asked without the pairing, to learn whether the setup alone already leads to layouts. If it
  // does, the picker for a pairing isn't needed. The next line asks again with the pairing, for
  // the layouts to show.
  const isPaired = useSetup((setup) => layoutsToChoose(setup).length > 0)
  const layouts = useSetup((setup) => layoutsToChoose(setup, pairing))
  // Once a battle is running, or if the game belongs to an event, the layout can't be rolled here
  // any more.
  const isSettled = useSetup(({ choices, battle }) => battle !== null || choices.eventId !== undefined)
  const shown = useSetup(({ choices }) => layoutShown(layouts, choices.terrainLayout)?.v)
  const among = idsOf(layouts)
  const isPickable = !isSettled && layouts.length > 0
  // If B was rolled, the note stays while B is shown and the layouts are the same. A change to C
  // from elsewhere or a new pairing makes this false without anything having to clear `rolled`.
  const wasRolled = isPickable && rolled?.among === among && rolled.letter === shown
  const roll = () => {
    const letter = randomLayoutVariant(layouts)
    // Without a letter there is nothing to save, and the current layout stays.
    if (!letter) return
    change({ terrainLayout: letter })
    setRolled({ letter, among })
  }
  return (
    <Panel title={tr('Terrain Layout')} headerRight={isPickable && <LayoutDie onPress={roll} />}>
      <View style={sectionStyle}>
        {!isPaired && <Pairing value={pairing} onChange={setPairing} />}
        {layouts.length > 0 ? (
          <Layouts
            layouts={layouts}
            said={wasRolled ? tr('Layout {v} was picked at random.', { v: shown }) : ''}
            onChoose={(terrainLayout) => {
              change({ terrainLayout })
              // Choosing by hand ends the note, even if the player taps the very letter that was
              // rolled.
              setRolled(undefined)
            }}
          />
        ) : (
          <Text variant="caption" tone="muted">
            {tr(
              'Set both Force Dispositions (or pick a pairing above) to see the official terrain layouts for the match.',
            )}
          </Text>
        )}
      </View>
    </Panel>
  )
}

/**
 * Makes one string of the layouts, so that two arrays with the same content compare as equal. The
 * ids `x` and `y` become `x,y`.
 */
const idsOf = (layouts: readonly TerrainLayout[]) => layouts.map(({ id }) => id).join()

const LayoutDie = ({ onPress }: { onPress: () => void }) => (
  <HeaderAction icon="dice" accessibilityLabel={tr('Pick a layout at random')} onPress={onPress} />
)

/**
 * Picks two Force Dispositions to preview their terrain layouts. Only shown until the Dispositions of both armies are
 * known.
 */
function Pairing({ value, onChange }: { value: string; onChange: (key: string) => void }) {
  const picker = useSheetController<'pairing'>()
  // An empty key matches no matchup, so the button falls back to its prompt and is styled as a
  // placeholder.
  const label = allMatchups().find(({ key }) => key === value)?.label
  return (
    <>
      <FieldButton
        label={label ?? tr('Choose a disposition pairing…')}
        placeholder={!label}
        {...picker.way('pairing')}
      />
      <SheetHost of={picker}>
        {(_, isOpen) => (
          <PairingPicker visible={isOpen} onClose={picker.close} value={value} onChange={onChange} />
        )}
      </SheetHost>
    </>
  )
}

interface LayoutsProps {
  layouts: readonly TerrainLayout[]
  /** Says that the layout was picked at random; empty if it wasn't. */
  said: string
  /**
   * The caller has to save the letter and also drop its record of a random pick.
   */
  onChoose: (letter: TerrainLayout['v']) => void
}

function Layouts({ layouts, said, onChoose }: LayoutsProps) {
  const { accent } = useSideColours().me
  const letter = useSetup(({ choices }) => choices.terrainLayout)
  // Key for the effect below, which prepares the pictures again only when the ids change.
  const ids = idsOf(layouts)
  // biome-ignore lint/correctness/useExhaustiveDependencies: `layouts` can be a new array with the same layouts
  usePageEffect(() => warmLayoutSvg(layouts), [ids])
  // There may be no layout to show. Then the map is left out, and the segments fall back to A.
  const layout = layoutShown(layouts, letter)
  const board = useMemo(() => layout && layoutBoard(layout), [layout])
  // The live region is mounted even while `said` is empty, so that a screen reader can announce
  // the text when it appears in it.
  return (
    <>
      <Segments
        wraps
        options={layouts.map(({ v }) => ({ value: v, label: tr('Layout {v}', { v }) }))}
        value={layout?.v ?? 'A'}
        accent={accent}
        onChange={onChoose}
      />
      <View accessibilityLiveRegion="polite">
        {said !== '' && (
          <Text variant="caption" tone="muted">
            {said}
          </Text>
        )}
      </View>
      {board && (
        <BoardMap
          board={board}
          captions={[
            tr(
              'Tap the map to enlarge · lines give each piece’s distance in inches from its two nearest edges',
            ),
          ]}
        />
      )}
    </>
  )
}
