export { SectionLayout as default } from '@/shell/SectionLayout'
