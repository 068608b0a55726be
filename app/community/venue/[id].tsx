/*
 * Takes the venue screen from the `shared` part, not from `community`.
 */
import { parts } from '@/shell/parts'

export default parts.shared.page('VenueScreen')
