import { Redirect, useLocalSearchParams } from 'expo-router'
import { readLink } from '@/basics/links'
import { parts } from '@/shell/parts'
import { UnknownAddress } from '@/shell/UnknownAddress'

const SharedList = parts.sharedList.page('SharedListScreen')

/** Links to the web app all come here, and say behind the "#" what they open. Lists stay. */
export default function LinkedPage() {
  const { '#': rest = '' } = useLocalSearchParams<{ '#'?: string }>()
  const link = readLink(`#${rest}`)
  // A link to a list begins with "#/pretty", also where the rest of it was cut off.
  if (!link && /^\/[^p]/.test(rest)) return <UnknownAddress />
  return link && link.kind !== 'list' ? <Redirect href={link.route} /> : <SharedList />
}
