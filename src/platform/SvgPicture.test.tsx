import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
// The phone's form; a browser reads pictures by itself.
import { SvgPicture } from './SvgPicture.tsx'

// Of the library, what reads a picture.
vi.mock('react-native-svg', () => vi.importActual('../../node_modules/react-native-svg/src/xml'))
vi.mock('../../node_modules/react-native-svg/src/xmlTags', () => ({ tags: { svg: 'svg', text: 'text' } }))

test('a name on a picture is drawn as its player writes it', () => {
  const svg = '<svg><text>TOM &amp; ANN &lt;3</text></svg>'
  // React escapes what is drawn.
  expect(renderToStaticMarkup(<SvgPicture svg={svg} aspect={1} label="Map" />)).toContain(svg.slice(5, -6))
})
