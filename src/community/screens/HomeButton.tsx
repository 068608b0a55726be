/*
 * Offers one button that adds or removes a home base, depending on isHome. The work goes through
 * the run function of the surrounding page, and the button is disabled while that page is busy.
 */
import { addHome, type HomeBaseRef, removeHome } from '@/community/service/profiles'
import type { LoadedPage } from '@/community/useLoadedPage'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'

interface HomeButtonProps {
  home: HomeBaseRef
  isHome: boolean
  userId: string
  page: Pick<LoadedPage<unknown>, 'busy' | 'run'>
}

/** Adds a club or venue to the user's home bases, or removes it. */
export const HomeButton = ({ home, isHome, userId, page }: HomeButtonProps) => (
  <AccentButton
    fullWidth
    variant="outline"
    title={isHome ? tr('★ A Home Base. Remove') : tr('☆ Make This a Home Base')}
    disabled={page.busy}
    onPress={() => void page.run(() => (isHome ? removeHome(userId, home) : addHome(userId, home)))}
  />
)
