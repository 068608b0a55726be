/** The pages of the Horus Heresy, as their routes name them. They come with a script of their own. */
export { HH3BrowseScreen } from './screens/browse/HH3BrowseScreen'
export { HH3ForceScreen } from './screens/editor/HH3ForceScreen'
export { HH3HomeScreen } from './screens/home/HH3HomeScreen'
export { HH3RostersScreen } from './screens/lists/HH3RostersScreen'
export { HH3NewForceScreen } from './screens/new/HH3NewForceScreen'
export { HH3SlotPickScreen } from './screens/pick/SlotPicker'
export { HH3HasForce, HH3Section } from './screens/section/HH3Section'
export { HH3UnitConfigScreen } from './screens/unit/UnitConfigurator'
