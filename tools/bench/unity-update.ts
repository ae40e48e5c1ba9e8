import { spawnSync } from 'node:child_process'
import { mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { savedProjectFolder, writeFilesIn } from '#fixtures/project-folders.ts'
import { UNITY_PROJECT_LINKS_FILE } from '#host/app-data/unity-project-links.ts'
import { root } from '../build/setup.mjs'
import type { Bench } from './ratio.ts'
import { openRealWindow } from './real-window.ts'
import { soundProject } from './sound-project.ts'

const UNITY_FILES = {
  'ProjectSettings/ProjectVersion.txt': 'm_EditorVersion: 6000.0.32f1\n',
  'Packages/manifest.json': '{ "dependencies": {} }',
}

let opened: Promise<Page> | undefined
let close: (() => Promise<void>) | undefined

export const closeUnityWindow = async (): Promise<void> => close?.()

/** A project whose code is in a Unity project already: the first update asks its user. */
async function openNewPage(): Promise<Page> {
  const unity = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-unity-bench-')))
  writeFilesIn(unity, UNITY_FILES)
  const folder = await savedProjectFolder(soundProject({ typesInPackage: 10 }))
  const generate = ['cli', 'code', 'generate', '--dir', folder, '--out', unity]
  const { status, stderr } = spawnSync(process.execPath, [join(root, 'dist/program/main.js'), ...generate], {
    encoding: 'utf8',
  })
  if (status !== 0) throw new Error(`No code was generated: ${stderr}`)
  const links = { version: 1, links: [{ varnProjectPath: folder, unityProjectPath: unity }] }
  const window = await openRealWindow([folder], { [UNITY_PROJECT_LINKS_FILE]: JSON.stringify(links) })
  close = async () => {
    await window.close()
    rmSync(unity, { recursive: true })
  }
  const { page } = window
  await page.getByTestId('recent-projects').getByRole('button').first().click()
  await page.getByTestId('nav-codegen').click()
  await update(page)
  return page
}

function openPage(): Promise<Page> {
  opened ??= openNewPage()
  return opened
}

const update = (page: Page): Promise<number> =>
  page.evaluate(`timeOf(
    () => document.querySelector('[data-testid=update-unity-project]').click(),
    () => document.querySelector('[data-testid=update-success]') !== null,
  )`)

let price = 0

async function updateAfterEdit(): Promise<number> {
  const page = await openPage()
  price += 1
  await page.getByTestId('nav-master-data').click()
  await page.getByTestId('table-p1-dt_Offer1p1').click()
  const cell = page.getByRole('row').nth(1).locator('.grid-cell').nth(1)
  await cell.click()
  await page.keyboard.insertText(`${price}`)
  await page.keyboard.press('Enter')
  await page.getByTestId('nav-codegen').click()
  return update(page)
}

export const unityUpdate: Bench = {
  name: 'the Unity project updated after one changed price',
  floorName: 'the same without a change',
  bar: 2.5,
  rounds: 3,
  floor: async () => update(await openPage()),
  measured: updateAfterEdit,
}
