export { KillTeamLayout as default } from '@/shell/KillTeamLayout'
