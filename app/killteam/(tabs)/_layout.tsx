export { KillTeamTabs as default } from '@/shell/KillTeamLayout'
