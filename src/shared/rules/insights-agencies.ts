import { trimmedText } from './text.ts';

const AGENCIES: Readonly<Record<string, string>> = {
  shutterstock: 'Shutterstock',
  adobe: 'Adobe Stock',
  'adobe-stock': 'Adobe Stock',
  pond5: 'Pond5',
  depositphotos: 'Depositphotos',
  dreamstime: 'Dreamstime',
  getty: 'Getty Images / iStock',
  'getty-istock': 'Getty Images / iStock',
};

/** The agency's id in Ferlane Insights, as it is compared. */
export const insightsAgencyId = (value: unknown): string => trimmedText(value).toLowerCase();

/** Our name of an agency in Ferlane Insights; nothing for those that only it knows. */
export function insightsAgencyName(value: unknown): string | undefined {
  const id = insightsAgencyId(value);
  return Object.hasOwn(AGENCIES, id) ? AGENCIES[id] : undefined;
}
