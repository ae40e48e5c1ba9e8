import { ensureBuilt } from '../../tools/build/setup.mjs'

/** The browser tests open the window as it ships. */
export default function buildOnce(): void {
  ensureBuilt()
}
