/*
 * Takes the start page of the community from the `community` part.
 */
import { parts } from '@/shell/parts'

export default parts.community.page('CommunityScreen')
