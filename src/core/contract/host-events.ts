/** One entry of the application menu; `id` names an action of ours, `role` a standard one. */
export interface MenuItem {
  role?: string
  label?: string
  id?: string
  submenu?: readonly MenuItem[]
  separator?: true
}

/** What the host tells a window unasked, by event name. */
export interface HostEvents {
  projectChanged: { projectCapabilityId: string }
  appCloseRequested: { requestId: string }
  appUpdateAvailable: { currentVersion: string; latestVersion: string }
  pathCommandOffer: Record<string, never>
  applicationMenu: { items: readonly MenuItem[] }
}
