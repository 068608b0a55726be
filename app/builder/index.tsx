import { Redirect, useLocalSearchParams } from 'expo-router'
import { readLink } from '@/basics/links'
import { parts } from '@/shell/parts'
import { UnknownAddress } from '@/shell/UnknownAddress'

const SharedList = parts.sharedList.page('SharedListScreen')

/**
 * All links to the web app lead here; the part after the "#" says what they open. Lists are shown on this page,
 * everything else redirects.
 */
export default function LinkLandingPage() {
  const { '#': rest = '' } = useLocalSearchParams<{ '#'?: string }>()
  const link = readLink(`#${rest}`)
  // Leave a cut-off "#/pretty…" to the list page, since it was a link to a list.
  if (!link && /^\/[^p]/.test(rest)) return <UnknownAddress />
  return link && link.kind !== 'list' ? <Redirect href={link.route} /> : <SharedList />
}
