/** The work of start-up would hold back the first frame. */
export const splashPainted = (): Promise<void> =>
  new Promise((resolve) => {
    new PerformanceObserver(() => resolve()).observe({ type: 'paint', buffered: true })
    // A hidden window paints nothing, and not every system says that it is hidden.
    setTimeout(resolve, document.hidden ? 0 : 1000)
  })
