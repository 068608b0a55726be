import { useRouter } from 'expo-router'
import { trc } from '@/i18n/tr'
import { BannerButton } from '@/ui/BannerButton'

/** In the head of a running battle: opens the datasheets of its list. */
export function BattleSheetsButton() {
  const router = useRouter()
  return (
    <BannerButton
      icon="datasheets"
      label={trc('nav', 'Battle Sheets')}
      onPress={() => router.push('/battle/sheets')}
    />
  )
}
