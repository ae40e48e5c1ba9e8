import { describe } from 'vitest'
import { accessibilityFindings } from './accessibility.ts'
import { canOpenPages } from './find-browser.ts'
import { test } from './opened-project.ts'

describe.skipIf(!canOpenPages())('the code of a project', { concurrent: true }, () => {
  test('each package and type shows its files, which follow the namespace', async ({ openProject, expect }) => {
    const { page } = await openProject()
    await page.getByTestId('nav-codegen').click()
    const text = page.getByTestId('codegen-text')
    await text.getByText('class Item').first().waitFor()
    expect(await accessibilityFindings(page)).toEqual([])
    // Without the mouse, from file to file.
    await page.getByRole('option', { name: 'Item.cs' }).focus()
    await page.keyboard.press('End')
    await expect.poll(() => text.getAttribute('aria-label')).toMatch(/^Offer/)

    const namespace = page.getByTestId('codegen-namespace')
    await namespace.fill('Game.class')
    await namespace.press('Enter')
    await page.getByText('"class" is a word of C#. Enter another name.').waitFor()
    await namespace.fill('Game.Client')
    await namespace.press('Enter')
    await text.getByText('namespace Game.Client.Offer').first().waitFor()

    // A type that other packages extend is generated once.
    await page.getByTestId('codegen-package-roles').click()
    await page.getByTestId('generated-elsewhere').getByText('Role is generated with Guilds').waitFor()
    await page.getByTestId('generated-elsewhere').getByRole('link').click()
    await text.getByText('class GuildRole').first().waitFor()
  })

  test('what keeps the code from being generated leads to where it is mended', async ({ openProject, expect }) => {
    const { page } = await openProject({ game: { types: { System: {}, Hero: { properties: { name: 'string' } } } } })
    await page.getByTestId('nav-codegen').click()
    const refused = page.getByRole('alert')
    await refused.getByText('System: "System" is a word of C#. Enter another name.').waitFor()
    await refused.getByRole('button').click()
    await expect.poll(() => page.url()).toMatch(/types\/dt_System$/)
  })
})
