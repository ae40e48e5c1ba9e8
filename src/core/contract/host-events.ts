/** What the application menu offers beside standard entries. */
export type MenuItemId =
  | 'createProject'
  | 'openProject'
  | 'saveProject'
  | 'closeProject'
  | 'nextProject'
  | 'previousProject'
  | 'installPathCommand'

/** One entry of the application menu; `id` names an action of ours, `role` a standard one. */
export type MenuItem = {
  readonly role?: string
  readonly label?: string
  readonly id?: MenuItemId
  readonly submenu?: readonly MenuItem[]
  readonly separator?: true
}

/** What the host tells a window unasked, by event name. */
export type HostEvents = {
  readonly projectChanged: {
    readonly projectCapabilityId: string
    /** What has changed was taken back, or the window has read it since. */
    readonly isKnown?: boolean
    /** The folder itself is not there any more. */
    readonly isGone?: boolean
  }
  readonly appCloseRequested: { readonly requestId: string }
  readonly appUpdateAvailable: { readonly currentVersion: string; readonly latestVersion: string }
  readonly pathCommandOffer: Record<string, never>
  readonly applicationMenu: { readonly items: readonly MenuItem[] }
}
