import { StackRouter, withLayoutContext } from 'expo-router'
import {
  type DefaultNavigatorOptions,
  type ParamListBase,
  type StackNavigationState,
  type StackRouterOptions,
  useNavigationBuilder,
} from 'expo-router/react-navigation'
import type { CSSProperties } from 'react'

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
        <div
          key={route.key}
          inert={DRAWS_UNSEEN && route.key !== front}
          style={route.key === front ? PAGE : UNSEEN_PAGE}
        >
          {(descriptors[route.key] ?? describe(route, true)).render()}
        </div>
      ))}
    </NavigationContent>
  )
}

const PAGE: CSSProperties = { position: 'absolute', inset: 0, display: 'flex', flexDirection: 'column' }
const UNSEEN_PAGE: CSSProperties = { ...PAGE, contentVisibility: 'hidden', zIndex: -1 }
/** An older browser draws such a page all the same, beneath the one in front. It must not take the focus there. */
const DRAWS_UNSEEN = !CSS.supports('content-visibility', 'hidden')

export const PageStack = withLayoutContext<Options, typeof Pages, State, Events>(Pages)
