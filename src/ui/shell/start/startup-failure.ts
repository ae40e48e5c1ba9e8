/**
 * Replaces the page when the application cannot start. It draws without style sheet, translations and components,
 * any of which may be what is missing.
 */
export function showStartupFailure(error: unknown): void {
  console.error('Application initialization failed:', error)
  const block = document.createElement('div')
  block.style.cssText =
    'display:flex;flex-direction:column;align-items:center;justify-content:center;gap:16px;min-height:100vh;' +
    'font:13px/20px system-ui,sans-serif'
  const message = document.createElement('p')
  message.style.margin = '0'
  message.textContent = 'Application failed to load.'
  const reload = document.createElement('button')
  reload.type = 'button'
  reload.style.cssText = 'padding:5px 12px;border:1px solid;border-radius:5px;font:inherit'
  reload.textContent = 'Reload'
  reload.addEventListener('click', () => location.reload())
  block.append(message, reload)
  document.getElementById('root')?.replaceChildren(block)
}
