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
  // An unreadable link is an unknown address, unless it begins like a link to a list ("#/pretty…"): the list page then
  // says that the link is broken.
  if (!link && /^\/[^p]/.test(rest)) return <UnknownAddress />
  return link && link.kind !== 'list' ? <Redirect href={link.route} /> : <SharedList />
}
