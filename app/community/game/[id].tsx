import { parts } from '@/shell/parts'

export default parts.w40k.page('SharedGameScreen')
export const ErrorBoundary = parts.w40k.page('SharedGameErrorPage')
