import type { HostObstacle } from '#core/values/errors/ipc-rejection.ts'

/** Something on this computer is in the way that its user can mend; the window says what. */
export class ObstacleError extends Error {
  readonly obstacle: HostObstacle

  constructor(obstacle: HostObstacle, message: string, options?: ErrorOptions) {
    super(message, options)
    this.obstacle = obstacle
  }
}
