/** English words that say nothing by themselves: never offered from a title or description. */
export const ignoredEnglishWords: ReadonlySet<string> = new Set(
  `
  a aboard about above across actually add added adding adds after again against ahead all almost along alongside
  already also although always am amid amidst among amongst an and another any anyone anything anyway anywhere apart
  appear appearing appears are aren't around as at atop away back be because become becomes becoming been before
  behind being below beneath beside besides between beyond both bring bringing brings brought but by came can can't
  cannot capture captured captures capturing certain come comes coming contain containing contains could couldn't
  cover covered covering covers create created creates creating depict depicted depicting depicts despite did didn't
  display displayed displaying displays do does doesn't doing dominate dominated dominates dominating don't done
  during each earlier either else elsewhere enough especially even ever every everyone everything everywhere except
  extend extended extending extends far farther feature featured features featuring few fill filled filling fills
  first for forward from fully further furthermore get gets getting give given gives giving go goes going gone got had
  half has hasn't have haven't having he hence her here hers herself him himself his how however i if in include
  included includes including indeed inside instead into is isn't it its itself just keep keeping keeps kept largely
  last later least less lie lies like look looked looking looks lot lots lying made mainly make makes making many may
  maybe me meanwhile merely might mine more moreover most mostly much must my myself near nearby nearly neither never
  next no nobody none nor not nothing now of off offer offered offering offers often on once one ones only onto
  opposite or other others otherwise ought our ours ourselves out outside over overlook overlooked overlooking
  overlooks own particularly partly past per perhaps plus provide provided provides providing quite rather really
  remain remaining remains rest resting rests reveal revealed revealing reveals rise rises rising same see seeing seem
  seeming seems seen sees set sets setting several shall she should shouldn't show showing shown shows simply since
  sit sits sitting so some somehow someone something sometimes somewhat somewhere soon spread spreading spreads stand
  standing stands still stretch stretched stretches stretching such surround surrounded surrounding surrounds take
  taken takes taking than that the their theirs them themselves then there thereby therefore therein these they this
  those though through throughout thus till to together too toward towards twice under underneath unless unlike until
  unto up upon us usually various very via vow vows was wasn't we well went were weren't what whatever when whenever
  where whereas whereby wherever whether which whichever while whilst who whoever whole whom whose why will with
  within without won't would wouldn't yet you your yours yourself yourselves
`
    .trim()
    .split(/\s+/),
);
