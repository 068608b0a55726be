/*
 * Collects the choices for a new army list and stores the list once they are confirmed. Name, size
 * and game type are kept as page state; pressing a faction's card selects that faction, themes the
 * page and opens the muster dialog for it. `planFor` derives the title and box from that state for
 * the placeholder, the dialog and the final `create`, so the preview and the stored list agree.
 * After creation, the new list's page replaces this one.
 */
import { useLocalSearchParams, useRouter } from 'expo-router'
import { memo, useCallback, useMemo, useRef, useState } from 'react'
import { View } from 'react-native'
import { DEFAULT_POINTS_LIMIT } from '@/basics/pointsLimit'
import { tg } from '@/i18n/content'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { LIST_NAME_MAX } from '@/lists/listNames'
import { FactionList, type FactionTheme } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { confirm } from '@/ui/confirm'
import { FactionCard } from '@/ui/FactionCard'
import { GameSizePicker } from '@/ui/GameSizePicker'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SectionLabel } from '@/ui/SectionLabel'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { TextField } from '@/ui/TextField'
import type { PressHandlers } from '@/ui/wayTo'
import { useLayout } from '@/ui/windowLayout'
import { useEdition } from '@/w40k/data/edition'
import type { EditionId } from '@/w40k/data/records'
import { getEditionFactions } from '@/w40k/data/registry'
import { KOTC, KOTC_TYPE } from '@/w40k/lists/formats/kotc'
import { PATROL } from '@/w40k/lists/formats/patrolLists'
import { PATROL_TYPE, patrolsFor } from '@/w40k/lists/formats/patrols'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { pointsLimitsFor } from '@/w40k/lists/rules/sizes'
import { kotcFormat, patrolFormat } from '../shared/gameFormats'
import { MusterDialog } from './MusterDialog'

/** Creates a list from a name, a size and a faction. Nothing is stored before the player confirms it. */
export function NewRosterScreen() {
  const router = useRouter()
  // The route may ask for a Combat Patrol through `size`. It is used only as the starting value of
  // `gameType`, and any other value is ignored.
  const { size } = useLocalSearchParams<{ size?: string }>()
  const { edition } = useEdition()
  const { faction, setFaction } = useFactionTheme()
  const createRoster = useRosters((state) => state.createRoster)
  // Each special format belongs to one edition, and is offered only while that edition is in use.
  const offerKotc = edition === KOTC.edition
  const offerPatrol = edition === PATROL.edition

  // Empty until a card is pressed, so the name field shows a general placeholder at first.
  const [factionId, setFactionId] = useState('')
  const [points, setPoints] = useState(DEFAULT_POINTS_LIMIT)
  const [gameType, setGameType] = useState<Roster['gameType']>(
    offerPatrol && size === PATROL_TYPE ? PATROL_TYPE : undefined,
  )
  const [typedName, setTypedName] = useState('')
  // The box picked in the dialog. It isn't reset when another faction is opened, since `planFor`
  // ignores an id that isn't among that faction's boxes.
  const [boxId, setBoxId] = useState<string>()
  // The sheet is opened with a faction id, which is handed to the function inside `SheetHost`
  // below.
  const muster = useSheetController<string>()
  const created = useRef(false)

  // Use these two flags rather than `gameType` itself: they also check the edition, so a type that
  // the edition doesn't offer has no effect.
  const kotc = offerKotc && gameType === KOTC_TYPE
  const patrol = offerPatrol && gameType === PATROL_TYPE
  const factions = getEditionFactions(edition)
  // Keeps the order of `FactionList` and drops the factions that this edition lacks.
  const shown = useMemo(
    () => FactionList.filter(({ id }) => factions.some((faction) => faction.id === id)),
    [factions],
  )
  // Only counted for the label. The grid gets `shown`, so factions without a box stay visible but
  // dimmed.
  const available = patrol ? shown.filter(({ id }) => patrolsFor(edition, id).length > 0) : shown
  /** What a new list of this faction would be: its title and, for Combat Patrol, the boxed set that it is made from. */
  const planFor = (id: string) => {
    const factionName = factions.find((faction) => faction.id === id)?.name ?? ''
    const boxes = patrol ? patrolsFor(edition, id) : []
    // Falls back to the first box if none was picked or the pick belongs to another faction.
    // Outside Combat Patrol `boxes` is empty and `box` undefined.
    const box = boxes.find((one) => one.id === boxId) ?? boxes[0]
    // A box gives its own name. Otherwise the name joins faction and size: "Orks" at 1000 points
    // becomes "Orks 1000", with the short format name in place of the points for a `kotc` list.
    const usualName = box ? tg(box.name) : `${factionName} ${kotc ? KOTC.short : points}`
    // A name of nothing but spaces counts as none, so the usual name is used.
    return { factionName, boxes, box, usualName, title: typedName.trim() || usualName }
  }

  // Memoised because `FactionGrid` is: a new function on each render would make the grid render
  // again with every letter typed.
  const wayOf = useCallback(
    (id: string) => {
      const way = muster.way(id)
      return {
        ...way,
        // Overrides the sheet's own press handler, so it has to call that one too, or the dialog
        // wouldn't open. Faction and theme are set along with it, so the dialog appears in the
        // colours of the faction pressed.
        onPress() {
          setFactionId(id)
          setFaction(id)
          way.onPress()
        },
      }
    },
    [muster, setFaction],
  )
  const create = (factionId: string) => {
    // Create only one list, even if the button is tapped again before the page closes.
    if (created.current) return
    // A ref changes at once, while state would still hold the old value for a second tap before
    // the next render.
    created.current = true
    // The plan is made again from the current state. With a box, the points limit is that of the
    // format, whatever size was picked before, and the game type is set to Combat Patrol only if
    // there is a box.
    const { title, factionName, box } = planFor(factionId)
    const id = createRoster({
      name: title,
      edition,
      factionId,
      factionName,
      pointsLimit: box ? PATROL.points : points,
      gameType: kotc ? KOTC_TYPE : box && PATROL_TYPE,
      patrolId: box?.id,
    })
    muster.close()
    // Replaces the page instead of adding one, so that going back from the list doesn't return to
    // this form.
    router.replace({ pathname: '/roster/[id]', params: { id } })
  }

  return (
    <Screen>
      <ScreenHeader title={tr('New List')} />
      <Panel title={tr('Name')}>
        <TextField
          accessibilityLabel={tr('List name')}
          placeholder={factionId ? planFor(factionId).usualName : tr('List name')}
          value={typedName}
          onChangeText={(text) => setTypedName(cutText(text, LIST_NAME_MAX))}
          returnKeyType="done"
        />
      </Panel>
      <Panel title={tr('Points limit')}>
        <GameSizePicker
          value={points}
          onChange={setPoints}
          accent={faction.accent}
          sizes={pointsLimitsFor(edition)}
          formats={[...(offerKotc ? [kotcFormat()] : []), ...(offerPatrol ? [patrolFormat()] : [])]}
          gameType={gameType}
          onGameType={setGameType}
        />
      </Panel>
      <SectionLabel>
        {tr('Faction · {edition} · {availableCount} available', {
          edition,
          availableCount: available.length,
        })}
      </SectionLabel>
      <FactionGrid factions={shown} selected={factionId} edition={edition} patrol={patrol} wayOf={wayOf} />
      <SheetHost of={muster}>
        {(id, isOpen) => {
          // Worked out on each render, so picking another box changes the title and contents while
          // the dialog is open.
          const { factionName, title, boxes, box } = planFor(id)
          return (
            <MusterDialog
              visible={isOpen}
              factionId={id}
              factionName={factionName}
              title={title}
              size={
                box
                  ? `${edition} · ${tr(PATROL.name)}`
                  : kotc
                    ? tr('{edition} · {name} · {limit} pts', { edition, name: tr(KOTC.name), limit: points })
                    : tr('{edition} · {limit} pts', { edition, limit: points })
              }
              boxes={boxes}
              box={box}
              onBox={setBoxId}
              onCreate={() => create(id)}
              onClose={muster.close}
            />
          )
        }}
      </SheetHost>
    </Screen>
  )
}

interface FactionGridProps {
  factions: readonly FactionTheme[]
  /**
   * Id of the selected faction, or empty if none has been pressed yet.
   */
  selected: string
  edition: EditionId
  /** Whether the list will be a boxed force, which not every faction has. */
  patrol: boolean
  /**
   * Returns the press handlers for a faction's card. Must stay the same function, so that the cards don't re-render.
   */
  wayOf: (factionId: string) => PressHandlers
}

/** Separate from the page, so that the cards don't re-render with every letter typed into the name. */
const FactionGrid = memo(function FactionGrid(props: FactionGridProps) {
  const { factions, selected, edition, patrol, wayOf } = props
  const { columnsFor, gridCellWidth } = useLayout()
  // Cards aim at a width of 200, but there are at least two and at most three columns.
  const width = gridCellWidth(columnsFor(200, { min: 2, max: 3 }))
  return (
    <View style={styles.grid}>
      {factions.map((faction) => {
        // Such a card stays pressable: instead of opening the dialog, it explains that the faction
        // has no Combat Patrol. The faction isn't selected then, so no list can be started from
        // it.
        const boxless = patrol && patrolsFor(edition, faction.id).length === 0
        return (
          <FactionCard
            key={faction.id}
            faction={faction}
            selected={faction.id === selected}
            dimmed={boxless}
            width={width}
            {...(boxless ? { onPress: explainMissingPatrol } : wayOf(faction.id))}
          />
        )
      })}
    </View>
  )
})

/**
 * Defined outside the component because it needs nothing from it, so dimmed cards get the same
 * function on every render.
 */
const explainMissingPatrol = () =>
  confirm({
    eyebrow: tr('COMBAT PATROL'),
    title: tr('Combat Patrol'),
    message: tr('No Combat Patrol for this army.'),
    buttons: [{ text: tr('OK'), style: 'cancel' }],
  })

const styles = themedSheet(() => ({
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
