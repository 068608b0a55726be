export { HH3Layout as default } from '@/shell/HH3Layout'
