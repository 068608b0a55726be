export { ErrorBoundary, RootLayout as default, SuspenseFallback } from '@/shell/RootLayout'
