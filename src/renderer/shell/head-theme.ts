// Runs before the style sheets apply, so that the first paint shows the chosen theme.
import { isLanguage, isTheme } from '../runtime/appearance.ts';

const theme = localStorage.getItem('ferlane.theme');
if (isTheme(theme)) document.documentElement.setAttribute('color-theme', theme);

const language = localStorage.getItem('ferlane.language');
if (isLanguage(language)) document.documentElement.lang = language;
