import ChakraPetch_300Light from '@expo-google-fonts/chakra-petch/300Light/ChakraPetch_300Light.ttf'
import ChakraPetch_400Regular from '@expo-google-fonts/chakra-petch/400Regular/ChakraPetch_400Regular.ttf'
import ChakraPetch_500Medium from '@expo-google-fonts/chakra-petch/500Medium/ChakraPetch_500Medium.ttf'
import ChakraPetch_600SemiBold from '@expo-google-fonts/chakra-petch/600SemiBold/ChakraPetch_600SemiBold.ttf'
import ChakraPetch_700Bold from '@expo-google-fonts/chakra-petch/700Bold/ChakraPetch_700Bold.ttf'
import ShareTechMono_400Regular from '@expo-google-fonts/share-tech-mono/400Regular/ShareTechMono_400Regular.ttf'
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
