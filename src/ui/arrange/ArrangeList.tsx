import { createRef, memo, type ReactNode, type RefObject, useEffect, useRef, useState } from 'react'
import {
  Animated,
  type GestureResponderHandlers,
  PanResponder,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native'
import { preventScrollWhile } from '@/platform/dragHold'
import { nativeDriver } from '@/platform/nativeDriver'
import { Pressable } from '@/platform/Pressable'
import type { HoldHandlers } from '../Panel'
import { distanceToSlot, type ItemPlace, shiftToMakeRoom, slotAt } from './slots'

const HOLD_MS = 400
const LIFT_MS = 120
const LIFT_SCALE = 1.03
const SLIDE_MS = 160
const SETTLE_MS = 140
/** How long a lifted item waits for a drag after the long press has ended. The start of a drag also ends the press. */
const CLAIM_MS = 40
/** How long the parent may take to reorder the items after a drop, before they go back to their places. */
const ANSWER_MS = 250

export interface ArrangeItem {
  /** Unique in the list. */
  key: string
  /**
   * Renders the item, or nothing if it isn't shown; `hold` is for the part by which the item is lifted. The item only
   * re-renders if this function changes.
   */
  node: (hold: HoldHandlers) => ReactNode
  /** Stays mounted, but takes no room. */
  hidden?: boolean
}

export interface ArrangeListProps {
  items: readonly ArrangeItem[]
  /**
   * Called when an item is dropped with `slot` other items above it. The parent then passes the items in their new
   * order.
   */
  onMove: (key: string, slot: number) => void
  /**
   * Called when an item is lifted and when it has settled, so that the page around the list can stop scrolling
   * meanwhile.
   */
  onDragging?: (dragging: boolean) => void
  /** Space below each item. */
  gap?: number
  /** No item can be lifted. */
  locked?: boolean
  itemStyle?: StyleProp<ViewStyle>
}

/** A list whose items are held for a moment, then dragged to another place. */
export function ArrangeList(props: ArrangeListProps) {
  const { items, gap = 8, itemStyle } = props
  const latest = useRef(props)
  latest.current = props
  const [lifted, setLifted] = useState<string>()
  const [arranger] = useState(() => createArranger(() => latest.current, setLifted))
  const motion = arranger.motionFor(items.filter(({ hidden }) => !hidden))

  const list = arranger.list
  useEffect(() => preventScrollWhile(list.current, arranger.isActive), [arranger, list])
  useEffect(() => arranger.stop, [arranger])

  return (
    <View ref={list} style={styles.list}>
      {items.map(({ key, node, hidden }) => (
        <Item
          key={key}
          id={key}
          node={node}
          handlers={arranger.handlersOf(key)}
          motion={motion}
          lifted={key === lifted}
          gap={gap}
          style={hidden ? styles.hidden : itemStyle}
        />
      ))}
    </View>
  )
}

interface ItemProps extends Pick<ArrangeItem, 'node'> {
  id: string
  handlers: ItemHandlers
  motion: Motion
  lifted: boolean
  gap: number
  style: StyleProp<ViewStyle>
}

const Item = memo(function Item({ id, node, handlers, motion, lifted, gap, style }: ItemProps) {
  const content = node(handlers.hold)
  if (content === null || content === undefined || content === false) return null
  const moved = lifted
    ? [styles.lifted, { transform: [{ translateY: motion.offset }, { scale: motion.scale }] }]
    : { transform: [{ translateY: motion.shiftOf(id) }] }
  return (
    <Animated.View {...handlers.drag} ref={handlers.view} style={[{ marginBottom: gap }, style, moved]}>
      {content}
    </Animated.View>
  )
})

/** Wraps the part of an item by which it can be lifted. */
export function HoldSection({
  hold,
  style,
  children,
}: {
  hold: HoldHandlers
  style?: StyleProp<ViewStyle>
  children?: ReactNode
}) {
  return (
    <Pressable {...hold} accessible={false} tabIndex={-1} style={style}>
      {children}
    </Pressable>
  )
}

/** The animated values that move the items during a drag and drop. */
function createMotion() {
  const shifts = new Map<string, Animated.Value>()
  const shiftOf = (key: string) => {
    let shift = shifts.get(key)
    if (!shift) {
      shift = new Animated.Value(0)
      shifts.set(key, shift)
    }
    return shift
  }
  return { offset: new Animated.Value(0), scale: new Animated.Value(1), shiftOf }
}

type Motion = ReturnType<typeof createMotion>

interface ItemHandlers {
  hold: HoldHandlers
  drag: GestureResponderHandlers
  view: RefObject<View | null>
}

const animate = (value: Animated.Value, toValue: number, duration: number) =>
  Animated.timing(value, { toValue, duration, useNativeDriver: nativeDriver })

/** Controls the one item that is being moved: idle, lifted, dragged, settling. */
function createArranger(props: () => ArrangeListProps, setLifted: (key: string | undefined) => void) {
  const list = createRef<View>()
  const places = new Map<string, ItemPlace>()
  const handlers = new Map<string, ItemHandlers>()
  let motion = createMotion()
  let order: readonly string[] = []
  let active: string | undefined
  let wasLifted = false
  let dragged = false
  let settling = false
  let slot: number | undefined
  let touchedAt = 0
  let claim: ReturnType<typeof setTimeout> | undefined
  let answer: ReturnType<typeof setTimeout> | undefined

  function motionFor(items: readonly ArrangeItem[]) {
    if (items.length !== order.length || items.some(({ key }, index) => key !== order[index])) {
      order = items.map(({ key }) => key)
      // After an item was lifted, the old animated values may still shift the items, so the new order gets new values.
      if (wasLifted) {
        motion = createMotion()
        clearTimeout(answer)
        wasLifted = active !== undefined
      }
    }
    return motion
  }

  /** Measures where the items are now: a browser reports new sizes, but not new positions. */
  function measure() {
    places.clear()
    for (const key of order) {
      const { current } = handlersOf(key).view
      if (current && list.current) {
        current.measureLayout(list.current, (_x, y, _width, height) => places.set(key, { y, height }))
      }
    }
  }

  function makeWay(distance: (index: number) => number) {
    order.forEach((key, index) => {
      if (key !== active) animate(motion.shiftOf(key), distance(index), SLIDE_MS).start()
    })
  }

  function lift(key: string, y: number) {
    if (props().locked || active !== undefined || settling) return
    clearTimeout(answer)
    active = key
    wasLifted = true
    touchedAt = y
    dragged = false
    slot = undefined
    measure()
    for (const other of order) motion.shiftOf(other).setValue(0)
    motion.offset.setValue(0)
    setLifted(key)
    props().onDragging?.(true)
    animate(motion.scale, LIFT_SCALE, LIFT_MS).start()
  }

  function drag(key: string, distance: number) {
    if (active !== key || settling) return
    motion.offset.setValue(distance)
    const place = places.get(key)
    if (!place) return
    const next = slotAt(order, places, key, place.y + distance + place.height / 2)
    if (next === slot) return
    slot = next
    const from = order.indexOf(key)
    const step = place.height + (props().gap ?? 8)
    makeWay((index) => shiftToMakeRoom(index, from, next, step))
  }

  function settle(key: string, commit: boolean) {
    if (active !== key || settling) return
    settling = true
    const from = order.indexOf(key)
    const target = commit ? (slot ?? from) : from
    const moves = from >= 0 && target !== from
    const end = moves ? distanceToSlot(order, places, key, target, props().gap ?? 8) : 0
    const settled = motion
    Animated.parallel([animate(settled.offset, end, SETTLE_MS), animate(settled.scale, 1, SETTLE_MS)]).start(
      () => {
        settling = false
        dragged = false
        active = undefined
        slot = undefined
        // From here on, the item's own shift keeps it where it was dropped, until the new order arrives.
        settled.shiftOf(key).setValue(end)
        setLifted(undefined)
        props().onDragging?.(false)
        if (!moves) return
        props().onMove(key, target)
        answer = setTimeout(() => makeWay(() => 0), ANSWER_MS)
      },
    )
  }

  function handlersOf(key: string): ItemHandlers {
    let own = handlers.get(key)
    if (own) return own
    own = {
      hold: {
        delayLongPress: HOLD_MS,
        onLongPress: ({ nativeEvent }) => lift(key, nativeEvent.pageY),
        onPressOut() {
          if (active !== key || dragged) return
          clearTimeout(claim)
          claim = setTimeout(() => {
            if (!dragged) settle(key, false)
          }, CLAIM_MS)
        },
      },
      drag: PanResponder.create({
        onMoveShouldSetPanResponderCapture: () => active === key && !settling,
        onPanResponderGrant: () => {
          dragged = true
        },
        onPanResponderMove: (_, { moveY }) => drag(key, moveY - touchedAt),
        onPanResponderTerminationRequest: () => false,
        onPanResponderRelease: () => settle(key, true),
        onPanResponderTerminate: () => settle(key, true),
      }).panHandlers,
      view: createRef<View>(),
    }
    handlers.set(key, own)
    return own
  }

  return {
    list,
    motionFor,
    handlersOf,
    isActive: () => active !== undefined,
    stop() {
      clearTimeout(claim)
      clearTimeout(answer)
      if (active !== undefined) props().onDragging?.(false)
    },
  }
}

const styles = StyleSheet.create({
  // The dragged item is drawn above the others, but below anything that covers the list.
  list: { position: 'relative', zIndex: 0 },
  hidden: { display: 'none' },
  lifted: {
    zIndex: 5,
    elevation: 10,
    shadowColor: '#000000',
    shadowOpacity: 0.35,
    shadowRadius: 14,
    shadowOffset: { width: 0, height: 8 },
  },
})
