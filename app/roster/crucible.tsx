export { CrucibleCreatorScreen as default } from '@/w40k/screens/crucible/CrucibleCreatorScreen'
