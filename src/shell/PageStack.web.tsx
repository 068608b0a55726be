import { StackRouter, withLayoutContext } from 'expo-router'
import {
  type DefaultNavigatorOptions,
  type ParamListBase,
  type StackNavigationState,
  type StackRouterOptions,
  useNavigationBuilder,
} from 'expo-router/react-navigation'
import { StackedPage } from './StackedPage.web'

type State = StackNavigationState<ParamListBase>
type Options = { title?: string }
type Events = Record<string, never>
type StackProps = DefaultNavigatorOptions<
  ParamListBase,
  string | undefined,
  State,
  Options,
  Events,
  unknown
> &
  StackRouterOptions

/**
 * The pages lie on top of each other. Those that are covered, or prepared for the next step, keep their layout: the
 * browser only has to paint them.
 */
function Pages(props: StackProps) {
  const { state, descriptors, describe, NavigationContent } = useNavigationBuilder(StackRouter, props)
  const front = state.routes[state.index]?.key
  return (
    <NavigationContent>
      {[...state.routes, ...state.preloadedRoutes].map((route) => (
        <StackedPage key={route.key} inFront={route.key === front}>
          {(descriptors[route.key] ?? describe(route, true)).render()}
        </StackedPage>
      ))}
    </NavigationContent>
  )
}

export const PageStack = withLayoutContext<Options, typeof Pages, State, Events>(Pages)
