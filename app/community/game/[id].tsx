/*
 * Takes the shared game's screen and error page from the `community` part.
 */
import { parts } from '@/shell/parts'

export default parts.community.page('SharedGameScreen')
export const ErrorBoundary = parts.community.page('SharedGameErrorPage')
