import { layOutViews, type NativeView, SAFE_AREA, textWidthOf, type ViewFrame } from './layout'

type Props = NativeView['props']
type OnPlace = (...place: number[]) => void

const NOWHERE: ViewFrame = { left: 0, top: 0, x: 0, y: 0, width: 0, height: 0 }
const PRIORITY = { Discrete: 2, Continuous: 8, Default: 32, Idle: 268435456 }

const changed = (view: NativeView, props: Props): Props => {
  const next = Object.entries({ ...view.props, ...props })
  return Object.fromEntries(next.filter(([, value]) => value !== null))
}

/**
 * The phone's screen: takes the app's views, lays them out, and sends events to the app. `complain` is told of what a
 * phone would refuse.
 */
export function createScreen(later: (run: () => void) => void, complain: (fault: unknown) => void) {
  let shown: NativeView[] = []
  let frames = new Map<number, ViewFrame>()
  let told = new Map<number, string>()
  let laidOut = true
  let listener = (_handle: unknown, _event: string, _payload: object) => {}
  let priority = PRIORITY.Default

  const views = function* (from: readonly NativeView[] = shown): Generator<NativeView> {
    for (const view of from) {
      yield view
      yield* views(view.children)
    }
  }

  function frameOf({ tag }: NativeView): ViewFrame {
    if (!laidOut) {
      laidOut = true
      try {
        frames = layOutViews(shown)
      } catch (error) {
        complain(error)
      }
    }
    return frames.get(tag) ?? NOWHERE
  }

  function send(view: NativeView, event: string, payload: object, urgency = PRIORITY.Default) {
    priority = urgency
    try {
      listener(view.handle, event, { target: view.tag, ...payload })
    } finally {
      priority = PRIORITY.Default
    }
  }

  /** Sends layout events to the views whose place has changed. */
  function tellPlaces() {
    const before = told
    told = new Map()
    for (const view of [...views()]) {
      const { left, top, width, height } = frameOf(view)
      const place = [left, top, width, height, view.props.onTextLayout && textWidthOf(view)].join()
      told.set(view.tag, place)
      if (before.get(view.tag) === place) continue
      if (view.props.onLayout) send(view, 'topLayout', { layout: { x: left, y: top, width, height } })
      if (view.props.onTextLayout) send(view, 'topTextLayout', { lines: [{ width: textWidthOf(view) }] })
      if (view.name === 'RNCSafeAreaProvider') send(view, 'topInsetsChange', SAFE_AREA)
    }
  }

  const create = (tag: number, name: string, _root: number, props: Props, handle: unknown): NativeView => ({
    tag,
    name,
    props: { ...props },
    children: [],
    handle,
  })
  const places = {
    measure(view: NativeView, tell: OnPlace) {
      const { left, top, width, height, x, y } = frameOf(view)
      tell(left, top, width, height, x, y)
    },
    measureInWindow(view: NativeView, tell: OnPlace) {
      const { x, y, width, height } = frameOf(view)
      tell(x, y, width, height)
    },
    measureLayout(view: NativeView, from: NativeView, _fail: () => void, tell: OnPlace) {
      const [own, theirs] = [frameOf(view), frameOf(from)]
      tell(own.x - theirs.x, own.y - theirs.y, own.width, own.height)
    },
    getBoundingClientRect(view: NativeView) {
      const { x, y, width, height } = frameOf(view)
      return [x, y, width, height]
    },
  }

  return {
    roots: () => shown,
    views,
    frameOf,
    /** Sends a touch event, which has the highest priority. */
    touch: (view: NativeView, event: string, payload: object) =>
      send(view, event, payload, PRIORITY.Discrete),
    /** `nativeFabricUIManager`, to which the app gives its views. */
    manager: {
      createNode: create,
      cloneNodeWithNewChildren: (view: NativeView, children: NativeView[] = []): NativeView => ({
        ...view,
        children: [...children],
      }),
      cloneNodeWithNewProps: (view: NativeView, props: Props): NativeView => ({
        ...view,
        props: changed(view, props),
      }),
      cloneNodeWithNewChildrenAndProps: (
        view: NativeView,
        ...[first, props]: [NativeView[], Props] | [Props]
      ): NativeView => ({
        ...view,
        children: props ? [...(first as NativeView[])] : [],
        props: changed(view, props ?? (first as Props)),
      }),
      appendChild(parent: NativeView, child: NativeView) {
        if (child.name === 'RCTRawText' && !/Text$/.test(parent.name))
          complain(`"${child.props.text}" stands outside a text.`)
        parent.children.push(child)
      },
      createChildSet: (): NativeView[] => [],
      appendChildToSet: (set: NativeView[], view: NativeView) => void set.push(view),
      completeRoot(_root: number, set: NativeView[]) {
        shown = set
        if (laidOut) later(tellPlaces)
        laidOut = false
      },
      registerEventHandler: (handler: typeof listener) => {
        listener = handler
      },
      dispatchCommand() {},
      setIsJSResponder() {},
      ...places,
      unstable_getCurrentEventPriority: () => priority,
      ...Object.fromEntries(
        Object.entries(PRIORITY).map(([name, value]) => [`unstable_${name}EventPriority`, value]),
      ),
    },
    /** React Native's module `NativeDOMCxx`, through which the app measures its views like elements of a web page. */
    document: {
      linkRootNode: (tag: number, handle: unknown) => create(tag, 'RootView', tag, {}, handle),
      ...places,
      isConnected: () => true,
    },
  }
}

export type Screen = ReturnType<typeof createScreen>
