import { tr } from '@/i18n/tr'
import { openLink } from '@/platform/openLink'
import { PageRow } from '@/ui/PageRow'
import { KT_FREE_RULES_URL } from '../data/teams'

/** Leads to the publisher's own rules, outside the app. */
export const FreeRulesLink = () => (
  <PageRow
    outside="patch-notes"
    title={tr('Team Rules')}
    caption={tr('Every rule, ploy and piece of equipment is GW’s, free on Warhammer Community.')}
    onPress={() => void openLink(KT_FREE_RULES_URL)}
  />
)
