import { useEffect } from 'react'
import { createPath, useLocation } from 'react-router'
import { routeArrived } from './last-route.ts'

/** Ends tab moves when the router is where they lead; mounted once, inside the router. */
export function useRouteArrival(): void {
  // Two tabs may show the same route: each navigation gives a new location, not always a new path.
  const location = useLocation()
  useEffect(() => routeArrived(createPath(location)), [location])
}
