/** The page's end of the wire. The desktop shell gives it to the scripts that build a page's bridge, and to nothing else. */
declare const desktopLink: import('../shared/bridge/page.ts').PageLink;
