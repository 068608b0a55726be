export { NecromundaTabs as default } from '@/shell/NecromundaLayout'
