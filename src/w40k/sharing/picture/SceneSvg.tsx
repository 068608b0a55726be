/*
 * Draws a scene, which is a flat list of simple shapes, as an SVG. `SceneSvg` passes each entry to
 * `shape`, which picks the elements by the tag `k`. The order of the list is the order of
 * painting, so later shapes cover earlier ones. A shape that needs a gradient or clip path defines
 * it in its own group and refers to it by an id made from its index.
 */
import type { ReactNode, Ref } from 'react'
import {
  Circle,
  ClipPath,
  Defs,
  G,
  Image,
  Line,
  LinearGradient,
  Path,
  RadialGradient,
  Rect,
  Stop,
  Svg,
  Text,
} from '@/platform/vector'
import { darkModules } from '@/ui/qr'
import { PICTURE_FONTS, type Scene, type ScenePrim } from './scene'

interface SceneSvgProps {
  scene: Scene
  /** Width on screen. A capture may be larger. */
  width: number
  /** Called once the banner has been rendered. */
  onPicture: () => void
  ref: Ref<Svg>
}

/**
 * The height follows from the proportions of the scene: 1000 by 1500 units at a width of 400
 * become 600 high. The view box keeps scene units, so the shapes need no conversion.
 */
export const SceneSvg = ({ scene, width, onPicture, ref }: SceneSvgProps) => (
  <Svg
    ref={ref}
    width={width}
    height={(width * scene.height) / scene.width}
    viewBox={`0 0 ${scene.width} ${scene.height}`}
  >
    {scene.prims.map((prim, at) => shape(prim, at, onPicture))}
  </Svg>
)

/** An SVG shows two plain spaces as one, so the first is a non-breaking one. */
const DOUBLE_BLANK = '\u00a0 '

/** Renders one shape. `at`: its index, which makes ids unique. */
function shape(prim: ScenePrim, at: number, onPicture: () => void): ReactNode {
  const id = `g${at}`
  switch (prim.k) {
    case 'rect': {
      // Without a stroke, `border` adds no attributes, and the default width of 1 has no effect.
      const { x, y, w, h, rx, fill = 'none', stroke, sw = 1, o } = prim
      const border = stroke && { stroke, strokeWidth: sw }
      return <Rect key={id} x={x} y={y} width={w} height={h} rx={rx} fill={fill} opacity={o} {...border} />
    }
    case 'grad': {
      const { x, y, w, h, rx, dir, from, to, o } = prim
      return (
        <G key={id}>
          <Fade id={id} down={dir === 'v'} stops={[from, to]} />
          <Rect x={x} y={y} width={w} height={h} rx={rx} fill={`url(#${id})`} opacity={o} />
        </G>
      )
    }
    // A rectangle of height 1 stands in for a line here, because a gradient sized by the bounding
    // box is not painted on a shape without height.
    case 'linefade':
      return (
        <G key={id}>
          <Fade id={id} stops={[prim.from, withoutOpacity(prim.from)]} />
          <Rect x={prim.x} y={prim.y} width={prim.w} height={1} fill={`url(#${id})`} />
        </G>
      )
    // The opacity falls from `o` in the centre to 0 at the radius, so the circle shows no edge.
    case 'glow': {
      const { cx, cy, r, color, o } = prim
      return (
        <G key={id}>
          <Defs>
            <RadialGradient id={id} cx="50%" cy="50%" r="50%">
              <Stop offset="0" stopColor={color} stopOpacity={o} />
              <Stop offset="1" stopColor={color} stopOpacity={0} />
            </RadialGradient>
          </Defs>
          <Circle cx={cx} cy={cy} r={r} fill={`url(#${id})`} />
        </G>
      )
    }
    case 'text': {
      const { x, y, t, s, f, fill, anchor, ls, o } = prim
      return (
        <Text
          key={id}
          x={x}
          y={y}
          fill={fill}
          fontFamily={PICTURE_FONTS[f]}
          fontSize={s}
          letterSpacing={ls}
          textAnchor={anchor}
          opacity={o}
        >
          {t.replaceAll('  ', DOUBLE_BLANK)}
        </Text>
      )
    }
    case 'line': {
      const { x1, y1, x2, y2, stroke, sw, o } = prim
      return <Line key={id} x1={x1} y1={y1} x2={x2} y2={y2} stroke={stroke} strokeWidth={sw} opacity={o} />
    }
    // `slice` scales the picture until it covers the box, and the clip path cuts off what sticks
    // out. This is the only shape that calls `onPicture`, so a scene without an image never
    // reports one.
    case 'img': {
      const { x, y, w, h, src, o } = prim
      const box = { x, y, width: w, height: h }
      return (
        <G key={id}>
          <Defs>
            <ClipPath id={id}>
              <Rect {...box} />
            </ClipPath>
          </Defs>
          <Image
            {...box}
            href={src}
            preserveAspectRatio="xMidYMid slice"
            clipPath={`url(#${id})`}
            opacity={o}
            onLoad={onPicture}
          />
        </G>
      )
    }
    case 'dot':
      return <Circle key={id} cx={prim.cx} cy={prim.cy} r={prim.r} fill={prim.fill} opacity={prim.o} />
    case 'qr': {
      // The path is in modules, so it is scaled to the wanted size: 29 modules at size 116 give a
      // factor of 4. `translate` has to come before `scale`, or the position would be multiplied
      // too.
      const { x, y, size, symbol, fill } = prim
      return (
        <G key={id} transform={`translate(${x} ${y}) scale(${size / symbol.size})`}>
          <Path d={darkModules(symbol)} fill={fill} />
        </G>
      )
    }
  }
}

interface Fading {
  colour: string
  opacity: number
}

/**
 * Accepts only the comma form with four plain numbers. Hex colours, names and percentages do not
 * match.
 */
const RGBA = /^rgba\(\s*([\d.]+)\s*,\s*([\d.]+)\s*,\s*([\d.]+)\s*,\s*([\d.]+)\s*\)$/

/** A gradient needs a colour and its opacity separately. */
function stopParts(colour: string): Fading {
  // `rgba(10, 20, 30, 0.5)` becomes `rgb(10, 20, 30)` with opacity 0.5. Without a match, the
  // colour is used as it stands, with opacity 1.
  const [, red, green, blue, opacity] = RGBA.exec(colour) ?? []
  return opacity === undefined
    ? { colour, opacity: 1 }
    : { colour: `rgb(${red}, ${green}, ${blue})`, opacity: Number(opacity) }
}

/**
 * Keeps the colour and sets its opacity to 0, so the fade does not shift in hue. A colour in
 * another form comes back unchanged, so `from` of a `linefade` has to be an rgba colour to fade
 * out.
 */
const withoutOpacity = (colour: string): string => colour.replace(RGBA, 'rgba($1, $2, $3, 0)')

/**
 * The indexes 0 and 1 serve as offsets, which is why there have to be exactly two stops. The
 * gradient runs from left to right unless `down` is set.
 */
const Fade = ({ id, down = false, stops }: { id: string; down?: boolean; stops: [string, string] }) => (
  <Defs>
    <LinearGradient id={id} x1="0" y1="0" x2={down ? '0' : '1'} y2={down ? '1' : '0'}>
      {stops.map(stopParts).map(({ colour, opacity }, at) => (
        <Stop key={at} offset={at} stopColor={colour} stopOpacity={opacity} />
      ))}
    </LinearGradient>
  </Defs>
)
