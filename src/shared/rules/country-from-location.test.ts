import { expect, test } from 'vitest';
import { countryFromLocation } from './country-from-location.ts';

test.each([
  ['Toronto, Ontario, Canada', 'Canada'],
  ['Berlin, Deutschland', 'Germany'],
  ['São Paulo, Brasil', 'Brazil'],
  ['sevilla; ESPAÑA', 'Spain'],
  ['Amsterdam, The Netherlands', 'Netherlands'],
  ['Austin, US', 'United States'],
  ['London UK', 'United Kingdom'],
  ['Sarajevo, Bosnia and Herzegovina', 'Bosnia & Herzegovina'],
  ['Sarajevo | Bosnia & Herzegovina', 'Bosnia & Herzegovina'],
  ["Abidjan, Cote d'Ivoire", 'Côte d’Ivoire'],
  // A part that is exactly a country wins over a longer name inside another part.
  ['Ecuador City, Mexico', 'Mexico'],
  ['Atlanta, Georgia, USA', 'Georgia'],
  // Towns whose names are countries in other languages.
  ['Granada, Spain', 'Spain'],
  ['Salvador, Bahia, Brazil', 'Brazil'],
  ['Norfolk, UK', 'United Kingdom'],
  // Without such a part, the longest name wins.
  ['a beach in Papua New Guinea near Guinea', 'Papua New Guinea'],
  // Names that Unicode's table has replaced or keeps only in a long form.
  ['Istanbul, Turkey', 'Türkiye'],
  ['Kinshasa, DR Congo', 'Congo - Kinshasa'],
  ['Prague, Czech Republic', 'Czechia'],
  ['Hong Kong', 'Hong Kong SAR China'],
  ['Basseterre, Saint Kitts and Nevis', 'St. Kitts & Nevis'],
  // Another country's name within a region's.
  ['Santa Fe, New Mexico', 'United States'],
  ['Belfast, Northern Ireland', 'United Kingdom'],
  ['Long Island, New York', ''],
  ['Reykjavik, Island', 'Iceland'],
  ['Bus station', ''],
  ['Paris', ''],
  [' ,; | ', ''],
  [undefined, ''],
])('%s is in "%s"', (location, country) => {
  expect(countryFromLocation(location)).toBe(country);
});
