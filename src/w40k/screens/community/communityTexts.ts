import { tr } from '@/i18n/tr'

export const communityMissing = (): string =>
  tr('The community backend isn’t initialized yet. Check back shortly.')
