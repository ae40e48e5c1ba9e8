import { linkSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

const PAUSE_MS = 200

/** Longer than any process takes from finding an abandoned lock to writing its own over it. */
const SETTLING_MS = 500

/**
 * Does work that must not be done twice at once; whoever comes second waits. The lock is a file with the process id of
 * its holder. One that a killed process has left behind is taken over.
 */
export function exclusively(lock, work) {
  mkdirSync(dirname(lock), { recursive: true })
  takeLock(lock)
  try {
    return work()
  } finally {
    rmSync(lock, { force: true })
  }
}

function takeLock(lock) {
  const own = `${lock}-${process.pid}`
  let isTold = false
  for (;;) {
    writeFileSync(own, String(process.pid))
    if (moveToFreePlace(own, lock)) return
    const holder = holderOf(lock)
    if (holder === undefined) continue
    if (isRunning(holder)) {
      if (!isTold)
        console.error(`Waiting for process ${holder}, which is at it already (if it is not, delete ${lock}) ...`)
      isTold = true
      pause(PAUSE_MS)
    } else {
      // Others may do the same at this moment; the last one has it.
      renameSync(own, lock)
      pause(SETTLING_MS)
      if (holderOf(lock) === process.pid) return
    }
  }
}

/** A rename would replace what stands there. */
function moveToFreePlace(from, to) {
  try {
    linkSync(from, to)
  } catch (error) {
    if (error.code === 'EEXIST') return false
    throw error
  }
  rmSync(from)
  return true
}

function holderOf(lock) {
  try {
    return Number(readFileSync(lock, 'utf8'))
  } catch (error) {
    if (error.code === 'ENOENT') return undefined
    throw error
  }
}

function isRunning(holder) {
  // Process ids come back, in containers soon. A power cut leaves the file empty, which reads as 0.
  if (holder === process.pid || holder === 0) return false
  try {
    process.kill(holder, 0)
    return true
  } catch (error) {
    return error.code === 'EPERM'
  }
}

/** Without an event loop, like everything here. */
function pause(milliseconds) {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, milliseconds)
}
