import { useEffect } from 'react'
import { createPath, useLocation } from 'react-router'
import { routeArrived } from './last-route.ts'

/** Ends tab moves when the router is where they lead; mounted once, inside the router. */
export function useRouteArrival(): void {
  const route = createPath(useLocation())
  useEffect(() => routeArrived(route), [route])
}
