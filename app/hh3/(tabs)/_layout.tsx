export { HH3Tabs as default } from '@/shell/HH3Layout'
