export { NecromundaLayout as default } from '@/shell/NecromundaLayout'
