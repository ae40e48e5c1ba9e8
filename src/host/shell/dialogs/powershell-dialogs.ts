/*
 * Shows dialogs on Windows with Windows Forms, through scripts that PowerShell runs. The scripts
 * are constants; the values of a dialog go as JSON in an environment variable, which the common
 * head parses into $dialog. The answer returns on standard output, where nothing at all means
 * cancelled. Property names in the JSON must therefore match those the scripts read.
 */
import type { ProgramOutcome, ProgramRun } from '#host/shell/system/run-program.ts'
import { type DialogPrograms, fullText } from './dialog-programs.ts'

/** Holds the texts of the dialog as JSON. */
const VARIABLE = 'VARN_DIALOG'

/**
 * Stopping at the first error matters: a script that ran on could end with empty output, which
 * reads as cancelled. TypeScript fills in just the variable's name; the other dollar signs belong
 * to PowerShell.
 */
const COMMON = `$ErrorActionPreference = 'Stop'
Add-Type -AssemblyName System.Windows.Forms, System.Drawing
[System.Windows.Forms.Application]::EnableVisualStyles()
$dialog = $env:${VARIABLE} | ConvertFrom-Json
`

/**
 * The form is not shown itself; as a topmost owner it brings the picker to the front. The path is
 * printed as Base64 of UTF-8, so that the code page of the console cannot change letters such as
 * Ü.
 */
const PICK_FOLDER = `${COMMON}
$front = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
$picker = New-Object System.Windows.Forms.FolderBrowserDialog
$picker.Description = $dialog.title
$picker.ShowNewFolderButton = $dialog.canCreate
if ($picker.ShowDialog($front) -eq [System.Windows.Forms.DialogResult]::OK) {
  [Console]::Out.Write([Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes($picker.SelectedPath)))
}`

/**
 * A click handler runs in a scope of its own, so the answer is set with $script: to outlast it.
 * Each button carries its index in Tag, because $index has passed the last button by the time of a
 * click. Without UseMnemonic = $false an ampersand in a text would vanish and underline the next
 * letter. Closing the form by its title bar leaves the answer empty.
 */
const SHOW_MESSAGE = `${COMMON}
$form = New-Object System.Windows.Forms.Form -Property @{
  Text = $dialog.title; TopMost = $true; StartPosition = 'CenterScreen'; FormBorderStyle = 'FixedDialog'
  MaximizeBox = $false; MinimizeBox = $false; AutoSize = $true; AutoSizeMode = 'GrowAndShrink'
}
$rows = New-Object System.Windows.Forms.FlowLayoutPanel -Property @{
  FlowDirection = 'TopDown'; AutoSize = $true; WrapContents = $false; Padding = 12
}
$text = New-Object System.Windows.Forms.Label -Property @{
  Text = $dialog.text; AutoSize = $true; UseMnemonic = $false
  MaximumSize = New-Object System.Drawing.Size(480, 0)
}
$buttons = New-Object System.Windows.Forms.FlowLayoutPanel -Property @{ AutoSize = $true }
$script:answer = ''
for ($index = 0; $index -lt $dialog.buttons.Count; $index++) {
  $button = New-Object System.Windows.Forms.Button -Property @{
    Text = $dialog.buttons[$index]; Tag = $index; AutoSize = $true; UseMnemonic = $false
  }
  $button.Add_Click({ $script:answer = $this.Tag; $form.Close() })
  if ($index -eq $dialog.defaultButton) { $form.AcceptButton = $button }
  if ($index -eq $dialog.cancelButton) { $form.CancelButton = $button }
  $buttons.Controls.Add($button)
}
$rows.Controls.Add($text)
$rows.Controls.Add($buttons)
$form.Controls.Add($rows)
[void]$form.ShowDialog()
[Console]::Out.Write($script:answer)`

/**
 * PowerShell expects an encoded command as Base64 of UTF-16LE; in that form the script needs no
 * quoting. Windows Forms dialogs need the single-threaded apartment that -STA asks for.
 */
const script = (text: string, dialog: object): ProgramRun => ({
  program: 'powershell.exe',
  args: ['-NoProfile', '-STA', '-EncodedCommand', Buffer.from(text, 'utf16le').toString('base64')],
  variables: { [VARIABLE]: JSON.stringify(dialog) },
})

function printed({ code, output, errors }: ProgramOutcome): string {
  if (code !== 0) throw new Error(`powershell.exe failed: ${errors}`)
  // Trimming cannot harm an answer, which is Base64 or digits; a path printed plainly could lose
  // spaces of its own.
  return output.trim()
}

export const powershellPrograms: DialogPrograms = {
  folder: ({ title, canCreate }) => script(PICK_FOLDER, { title, canCreate }),

  readFolder(outcome) {
    const path = Buffer.from(printed(outcome), 'base64').toString('utf8')
    return path === '' ? null : path
  },

  message(box) {
    // A missing title becomes an empty one, since JSON.stringify would drop an undefined property.
    const { title = '', buttons, defaultButton, cancelButton } = box
    return script(SHOW_MESSAGE, { title, text: fullText(box), buttons, defaultButton, cancelButton })
  },

  readButton(_, outcome) {
    const index = printed(outcome)
    // The empty answer has to be caught first: Number('') is 0, which would press the first
    // button.
    return index === '' ? null : Number(index)
  },
}
