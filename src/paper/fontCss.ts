import ShareTechMono_400Regular from '@expo-google-fonts/share-tech-mono/400Regular/ShareTechMono_400Regular.ttf'
import { asDataUri } from '@/platform/pictures'
import ChakraPetch_400Regular from '../../assets/fonts/ChakraPetch_400Regular.ttf'
import ChakraPetch_500Medium from '../../assets/fonts/ChakraPetch_500Medium.ttf'
import ChakraPetch_600SemiBold from '../../assets/fonts/ChakraPetch_600SemiBold.ttf'
import ChakraPetch_700Bold from '../../assets/fonts/ChakraPetch_700Bold.ttf'
import Rajdhani_500Medium from '../../assets/fonts/Rajdhani_500Medium.ttf'
import Rajdhani_600SemiBold from '../../assets/fonts/Rajdhani_600SemiBold.ttf'
import Rajdhani_700Bold from '../../assets/fonts/Rajdhani_700Bold.ttf'

/** Fonts of printed documents: family, weight and file. */
const FACES = [
  ['Chakra Petch', 400, ChakraPetch_400Regular],
  ['Chakra Petch', 500, ChakraPetch_500Medium],
  ['Chakra Petch', 600, ChakraPetch_600SemiBold],
  ['Chakra Petch', 700, ChakraPetch_700Bold],
  ['Rajdhani', 500, Rajdhani_500Medium],
  ['Rajdhani', 600, Rajdhani_600SemiBold],
  ['Rajdhani', 700, Rajdhani_700Bold],
  ['Share Tech Mono', 400, ShareTechMono_400Regular],
] as const

let read: Promise<string> | undefined

async function readFaces(): Promise<string> {
  const rules = await Promise.all(
    FACES.map(async ([family, weight, face]) => {
      const source = await asDataUri(face, 'font/ttf')
      // If a font can't be read, try again for the next document.
      if (!source) read = undefined
      return source
        ? `@font-face { font-family: '${family}'; font-weight: ${weight}; src: url(${source}) format('truetype'); }`
        : ''
    }),
  )
  return rules.join('\n')
}

/** The app's fonts as part of a style sheet. They are only read once. */
export function embeddedFontCss(): Promise<string> {
  read ??= readFaces()
  return read
}
