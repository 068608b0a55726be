export { BattleReportScreen as default } from '@/w40k/screens/log/BattleReportScreen'
export { ReportErrorPage as ErrorBoundary } from '@/w40k/screens/log/ReportErrorPage'
