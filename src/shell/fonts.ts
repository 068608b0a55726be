import ShareTechMono_400Regular from '@expo-google-fonts/share-tech-mono/400Regular/ShareTechMono_400Regular.ttf'
import ChakraPetch_300Light from '../../assets/fonts/ChakraPetch_300Light.ttf'
import ChakraPetch_400Regular from '../../assets/fonts/ChakraPetch_400Regular.ttf'
import ChakraPetch_500Medium from '../../assets/fonts/ChakraPetch_500Medium.ttf'
import ChakraPetch_600SemiBold from '../../assets/fonts/ChakraPetch_600SemiBold.ttf'
import ChakraPetch_700Bold from '../../assets/fonts/ChakraPetch_700Bold.ttf'
import Rajdhani_500Medium from '../../assets/fonts/Rajdhani_500Medium.ttf'
import Rajdhani_600SemiBold from '../../assets/fonts/Rajdhani_600SemiBold.ttf'

/** The font faces under the names that the type scale uses. */
export const FONT_FACES = {
  ChakraPetch_300Light,
  ChakraPetch_400Regular,
  ChakraPetch_500Medium,
  ChakraPetch_600SemiBold,
  ChakraPetch_700Bold,
  ShareTechMono_400Regular,
  Rajdhani_500Medium,
  Rajdhani_600SemiBold,
}
