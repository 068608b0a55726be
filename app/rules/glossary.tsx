export { GlossaryScreen as default } from '@/w40k/screens/rules/GlossaryScreen'
