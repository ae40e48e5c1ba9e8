/** The commands of the browser's DevTools protocol that the shell sends, with what it reads of the answers. */
export interface DevtoolsCommands {
  'Browser.close': { params: object; answer: object }
  'Browser.getWindowForTarget': {
    params: object
    /**
     * `windowState` comes mixed in with the bounds. `placeWindow` splits it off, because it sends
     * back plain `Bounds` and moves a window only while the state is 'normal'.
     */
    answer: { windowId: number; bounds: Bounds & { windowState: string } }
  }
  'Browser.setPermission': {
    params: { permission: { name: string }; setting: 'granted'; origin: string }
    answer: object
  }
  'Browser.setWindowBounds': { params: { windowId: number; bounds: Bounds }; answer: object }
  'Fetch.continueRequest': { params: { requestId: string }; answer: object }
  'Fetch.enable': { params: { patterns: { urlPattern: string }[] }; answer: object }
  'Fetch.failRequest': {
    params: { requestId: string; errorReason: 'Aborted' | 'BlockedByClient' | 'Failed' }
    answer: object
  }
  'Fetch.fulfillRequest': {
    params: {
      requestId: string
      responseCode: number
      responseHeaders: { name: string; value: string }[]
      /** Base64. */
      body: string
    }
    answer: object
  }
  'Page.addScriptToEvaluateOnNewDocument': { params: { source: string }; answer: object }
  'Page.bringToFront': { params: object; answer: object }
  'Page.close': { params: object; answer: object }
  'Page.enable': { params: object; answer: object }
  'Page.handleJavaScriptDialog': { params: { accept: boolean }; answer: object }
  'Page.navigate': { params: { url: string }; answer: { errorText?: string } }
  'Page.resetNavigationHistory': { params: object; answer: object }
  'Runtime.addBinding': { params: { name: string }; answer: object }
  'Runtime.callFunctionOn': {
    /**
     * The arguments reach the function by position. The context is named by its `uniqueId` and not
     * by the number that the events use.
     */
    params: { functionDeclaration: string; arguments: { value: string }[]; uniqueContextId: string; silent: true }
    answer: object
  }
  'Runtime.enable': { params: object; answer: object }
  /** The answer is of the kind that the expression gives; it must not throw. */
  'Runtime.evaluate': { params: { expression: string; returnByValue: true }; answer: { result: { value: Bounds } } }
  'Runtime.runIfWaitingForDebugger': { params: object; answer: object }
  /** Experimental: a browser may not know it. */
  'Runtime.setMaxCallStackSizeToCapture': { params: { size: number }; answer: object }
  'Target.closeTarget': { params: { targetId: string }; answer: object }
  'Target.setAutoAttach': {
    /**
     * `waitForDebuggerOnStart` holds each new target until it is sent
     * `Runtime.runIfWaitingForDebugger`, which leaves time to set it up before its scripts run.
     * `flatten` puts the messages of all sessions on the one connection, told apart by
     * `sessionId`; the `sessionId` parameter of `call` relies on that.
     */
    params: { autoAttach: true; waitForDebuggerOnStart: true; flatten: true }
    answer: object
  }
}

/**
 * Serves both for windows and for the usable area of a screen. `left` and `top` need not start at
 * 0: a second screen may begin at 1920, so places have to be worked out from the screen's own
 * corner.
 */
export type Bounds = { left: number; top: number; width: number; height: number }

type TargetInfo = { targetId: string; type: string; url: string }

/** The events that the shell reads; the browser sends many more. */
export interface DevtoolsEvents {
  'Fetch.requestPaused': {
    /**
     * The request stays held until this id goes back with `Fetch.continueRequest`,
     * `Fetch.failRequest` or `Fetch.fulfillRequest`.
     */
    requestId: string
    request: { url: string; method: string }
    frameId: string
    resourceType: string
  }
  'Inspector.targetCrashed': object
  'Page.frameClearedScheduledNavigation': { frameId: string }
  'Page.frameNavigated': { frame: { id: string; url: string } }
  'Page.frameRequestedNavigation': { frameId: string; url: string; disposition: string }
  'Page.frameStartedNavigating': { frameId: string }
  'Page.frameStoppedLoading': { frameId: string }
  'Page.javascriptDialogOpening': { type: string }
  'Page.navigatedWithinDocument': { frameId: string; url: string }
  'Page.windowOpen': { url: string }
  'Runtime.bindingCalled': { payload: string; executionContextId: number }
  'Runtime.executionContextCreated': {
    /**
     * `id` is the number that `Runtime.bindingCalled` and `Runtime.executionContextDestroyed` give
     * as `executionContextId`; `uniqueId` is what `Runtime.callFunctionOn` takes. Whoever wants to
     * answer a binding call must therefore remember which belongs to which.
     */
    context: { id: number; origin: string; uniqueId: string; auxData: { isDefault: boolean; frameId: string } }
  }
  'Runtime.executionContextDestroyed': { executionContextId: number }
  'Runtime.executionContextsCleared': object
  'Target.attachedToTarget': { sessionId: string; targetInfo: TargetInfo }
  'Target.detachedFromTarget': { sessionId: string }
}

/**
 * Turns the table above into a union with one member for each event, so that a check of `method`
 * also settles the type of `params`: after `event.method === 'Page.windowOpen'`,
 * `event.params.url` is a string.
 */
export type DevtoolsEvent = {
  /**
   * The outer `sessionId` names the session that the event came from and is absent when the
   * browser itself speaks. In `Target.attachedToTarget` the one inside `params` is a different
   * one: that of the new target.
   */
  [M in keyof DevtoolsEvents]: { method: M; params: DevtoolsEvents[M]; sessionId?: string }
}[keyof DevtoolsEvents]
