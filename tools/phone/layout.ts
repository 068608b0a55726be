import Yoga, { type Node } from 'yoga-layout'

export const PHONE_WINDOW_SIZE = { width: 412, height: 915 }
export const PIXELS_PER_POINT = 2.625
/** The window, and what the system's bars cover of it. */
export const SAFE_AREA = {
  frame: { x: 0, y: 0, ...PHONE_WINDOW_SIZE },
  insets: { top: 24, right: 0, bottom: 24, left: 0 },
}

/** A native view, as the app describes it. A change creates a new object with the same `tag`. */
export interface NativeView {
  tag: number
  name: string
  props: Readonly<Record<string, unknown>>
  children: NativeView[]
  /** The app's own handle for the view, to which events are sent. */
  handle: unknown
}

/** A view's place in its parent, and in the window. */
export interface ViewFrame {
  left: number
  top: number
  x: number
  y: number
  width: number
  height: number
}

const WORDS: Readonly<Record<string, string>> = {
  alignContent: 'ALIGN',
  alignItems: 'ALIGN',
  alignSelf: 'ALIGN',
  display: 'DISPLAY',
  flexDirection: 'FLEX_DIRECTION',
  flexWrap: 'WRAP',
  justifyContent: 'JUSTIFY',
  overflow: 'OVERFLOW',
  position: 'POSITION_TYPE',
}
const GAPS: Readonly<Record<string, string>> = { gap: 'ALL', columnGap: 'COLUMN', rowGap: 'ROW' }
const SIZES = /^(min|max)?(Width|Height)$|^(flex(Basis|Grow|Shrink)?|aspectRatio)$/i
const EDGES = /^(margin|padding|border)(Left|Right|Top|Bottom|Horizontal|Vertical|Start|End|)(Width|)$/
const SIDES = /^(left|right|top|bottom|start|end)$/

const constant = (name: string) => Yoga[name.toUpperCase().replace(/-/g, '_') as keyof typeof Yoga]

/** Applies one style property to a node. Properties that don't affect the layout are ignored. */
function apply(node: Node, key: string, value: unknown): void {
  const set = (what: string, ...values: unknown[]) => {
    const name = `set${what[0]!.toUpperCase()}${what.slice(1)}` as 'setWidth'
    node[name](...(values as [number]))
  }
  const [, kind = '', edge, width] = EDGES.exec(key) ?? []
  if (key in WORDS) {
    const word = constant(`${WORDS[key]}_${value === 'nowrap' ? 'no-wrap' : value}`)
    if (word === undefined) throw new Error(`Phones know no "${key}: ${value}".`)
    set(key === 'position' ? 'positionType' : key, word)
  } else if (key in GAPS) set('gap', constant(`GUTTER_${GAPS[key]}`), value)
  else if (SIZES.test(key)) set(key, value)
  else if (SIDES.test(key)) set('position', constant(`EDGE_${key}`), value)
  // A border property without "Width" is a colour or style.
  else if (kind && (kind === 'border') === Boolean(width)) set(kind, constant(`EDGE_${edge || 'all'}`), value)
}

const isText = ({ name }: NativeView) => name === 'RCTText' || name === 'RCTVirtualText'

interface Font {
  fontSize?: number
  lineHeight?: number
}

/** Estimates a text's size: characters of average width, and lines that can break anywhere. */
function measureText(text: NativeView, room: number): { width: number; height: number } {
  let width = 0
  let height = 0
  const add = (view: NativeView, font: Font) => {
    const { fontSize = 14, lineHeight = fontSize * 1.3 } = { ...font, ...(view.props as Font) }
    height = Math.max(height, lineHeight)
    for (const child of view.children)
      if (isText(child)) add(child, { fontSize, lineHeight })
      else width += String(child.props.text ?? '').length * fontSize * 0.55
  }
  add(text, {})
  const lines = Math.min(Math.ceil(width / room) || 1, Number(text.props.numberOfLines) || Infinity)
  return { width: Math.min(width, room), height: height * lines }
}

export const textWidthOf = (text: NativeView): number => measureText(text, Infinity).width

const config = Yoga.Config.create()
config.setErrata(Yoga.ERRATA_ALL)
config.setPointScaleFactor(PIXELS_PER_POINT)

function build(view: NativeView, nodes: Map<NativeView, Node>): Node {
  const node = Yoga.Node.create(config)
  nodes.set(view, node)
  for (const [key, value] of Object.entries(view.props)) if (value != null) apply(node, key, value)
  // Pages and modal windows always fill the screen.
  if (view.name === 'RNSScreen' || view.name === 'RCTModalHostView') {
    node.setPositionType(Yoga.POSITION_TYPE_ABSOLUTE)
    node.setWidth(PHONE_WINDOW_SIZE.width)
    node.setHeight(PHONE_WINDOW_SIZE.height)
  }
  if (isText(view) || view.name === 'AndroidTextInput')
    node.setMeasureFunc((room, mode) =>
      measureText(view, mode === Yoga.MEASURE_MODE_UNDEFINED ? Infinity : room),
    )
  else if (!view.name.startsWith('RNSVG'))
    view.children.forEach((child, at) => {
      node.insertChild(build(child, nodes), at)
    })
  return node
}

/** Lays out the views as a phone would. Returns each view's frame by its `tag`. */
export function layOutViews(views: readonly NativeView[]): Map<number, ViewFrame> {
  const root = Yoga.Node.create(config)
  const nodes = new Map<NativeView, Node>()
  views.forEach((view, at) => {
    root.insertChild(build(view, nodes), at)
  })
  root.calculateLayout(PHONE_WINDOW_SIZE.width, PHONE_WINDOW_SIZE.height, Yoga.DIRECTION_LTR)
  const frames = new Map<number, ViewFrame>()
  const read = (view: NativeView, x: number, y: number) => {
    const place = nodes.get(view)?.getComputedLayout()
    if (!place) return
    const { left, top, width, height } = place
    frames.set(view.tag, { left, top, width, height, x: x + left, y: y + top })
    for (const child of view.children) read(child, x + left, y + top)
  }
  for (const view of views) read(view, 0, 0)
  root.freeRecursive()
  return frames
}
