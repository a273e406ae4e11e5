// For the pages before the workspace: they are light or dark as the system is, from the first paint on.
const darkSystem = matchMedia('(prefers-color-scheme: dark)');
const follow = () => document.documentElement.setAttribute('color-theme', darkSystem.matches ? 'dark' : 'light');
darkSystem.addEventListener('change', follow);
follow();
