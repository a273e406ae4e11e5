export interface MessageBoxOptions {
  type?: 'info' | 'warning' | 'error' | 'question';
  title?: string;
  message: string;
  detail?: string;
  buttons: string[];
  /** Index of the button that Enter presses. */
  defaultId?: number;
  /** Index answered when the box is closed. */
  cancelId?: number;
  checkboxLabel?: string;
  checkboxChecked?: boolean;
}
