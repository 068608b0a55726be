import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
// The phone's version; browsers parse SVG themselves.
import { SvgPicture } from './SvgPicture.tsx'

// Load only the library's SVG parser.
vi.mock('react-native-svg', () => vi.importActual('../../node_modules/react-native-svg/src/xml'))
vi.mock('../../node_modules/react-native-svg/src/xmlTags', () => ({ tags: { svg: 'svg', text: 'text' } }))

test('a name with special characters is drawn on a picture as it was typed', () => {
  const svg = '<svg><text>TOM &amp; ANN &lt;3</text></svg>'
  // React turns "&" back into "&amp;", as in the source.
  expect(renderToStaticMarkup(<SvgPicture svg={svg} aspect={1} label="Map" />)).toContain(svg.slice(5, -6))
})
