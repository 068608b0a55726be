/*
 * Takes the screen of a single event from the `events` part.
 */
import { parts } from '@/shell/parts'

export default parts.events.page('EventScreen')
