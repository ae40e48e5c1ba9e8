/** A Linux system without any program that shows dialogs; the window tells the remedy. */
export class NoDialogProgramError extends Error {
  constructor() {
    super('No program that shows dialogs is installed. Install zenity or kdialog, then try again.')
  }
}
