/** They take footage only, whatever the user has chosen. */
export const videoOnlyAgencies: readonly string[] = Object.freeze(['VideoHive', 'Storyblocks']);
