// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { assetAt } from '../../shared/records/asset.fixture.ts';
import { renderAgencyRibbon } from './agency-ribbon.ts';

test.each([
  [false, ['', 'Uploaded']],
  [true, ['Not eligible', 'Uploaded']],
])('a file that has been read (%s) shows the statuses %j', (detailsLoaded, expected) => {
  const statuses = { Pond5: 'Not eligible', Shutterstock: 'Uploaded' } as const;
  const ribbon = renderAgencyRibbon(assetAt('/p/a.jpg', { detailsLoaded }), {
    agencyNames: Object.keys(statuses),
    isAgencyIncluded: () => true,
    statusReason: () => '',
    uploadFailure: () => '',
    translate: (text) => text,
    agencyDeliveryStatus: (_asset, agency) => statuses[agency as keyof typeof statuses],
  });
  expect([...ribbon.querySelectorAll('.asset-agency-value')].map(({ textContent }) => textContent)).toEqual(expected);
});

test('of many agencies, only the first with a status shows it', () => {
  const statuses = ['Online', 'To upload', 'Online', 'Online', 'To upload'] as const;
  const ribbon = renderAgencyRibbon(assetAt('/p/a.jpg'), {
    agencyNames: Object.keys(statuses),
    isAgencyIncluded: () => true,
    statusReason: () => '',
    uploadFailure: () => '',
    translate: (text) => text,
    agencyDeliveryStatus: (_asset, agency) => statuses[Number(agency)] ?? 'Online',
  });
  expect(ribbon.classList.contains('many')).toBe(true);
  expect([...ribbon.children].map((cell) => cell.classList.contains('repeated'))).toEqual([
    false,
    false,
    true,
    true,
    true,
  ]);
});
