/*
 * Shows a popup at the buttons that start a generation, with the charge for the assets shown at
 * that moment. Pointer and focus events call show(), which remembers the button, asks for prices
 * and draws; draw() runs again when the prices, the inspector or the error mark on the button
 * change. The functions inside initialize() share the button, the prices and the running request.
 * charges() turns the finished estimate into a list of rows.
 */
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { AiSettings, GenerationPricing } from '../../../../shared/records/generation.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { shownAssets } from '../../../state/selected-assets.ts';
import { type CreditEstimate, calculateCreditEstimate, validateGenerationPricing } from './credit-estimate.ts';
import { type EstimateTexts, estimateTexts } from './estimate-texts.ts';

const ID = 'generation-credit-estimate';
const GETTY_BUTTON = '.getty-recreate-link';
/** They are made, or moved, after this feature has started. */
const LATER_BUTTONS = `.ai-settings-generate-button, ${GETTY_BUTTON}`;
const NO_CHARGE = 'metadata could not be generated - no credits have been charged';
/**
 * In pixels: the popup keeps EDGE from the sides of the window and GAP from its button.
 */
const EDGE = 12;
const GAP = 9;

/** Says what a generation will cost, while the pointer or the keyboard is at a button that starts one. */
export function initialize(context: WorkspaceContext): void {
  const generate = document.querySelector<HTMLButtonElement>('.generate-metadata-button');
  if (!generate) return;
  const { actions, api, extensions } = context;
  const popup = element('div', { id: ID, className: 'popover', role: 'tooltip', translate: 'no', hidden: true });
  document.body.append(popup);
  generate.setAttribute('aria-describedby', ID);

  // The button the popup speaks of. It stays set after hiding, and decides whether the Getty
  // settings apply.
  let source: HTMLElement = generate;
  let prices: GenerationPricing | null = null;
  // The running request, and also the mark by which an answer knows whether it is still wanted.
  let request: Promise<void> | null = null;
  let hasFailed = false;

  const isForGetty = () => source.matches(GETTY_BUTTON);
  // A free failure belongs to the main button, so at a Getty button the popup shows the charge
  // even then.
  const hasFreeFailure = () => !isForGetty() && generate.dataset.generationError === 'true';

  // The Getty fields are spread last, so at a Getty button they win over the asset's own settings.
  function readSettings(): (asset: AssetRecord) => Partial<AiSettings> {
    const settingsOf = extensions.readAiSettings?.();
    const forGetty = isForGetty() ? ({ generateGetty: true, generationMode: 'getty' } as const) : {};
    return (asset) => ({ ...settingsOf?.(asset), ...forGetty });
  }

  // Calls during a request share it. After its end the next show() asks again, and the earlier
  // prices stay in use until the new answer comes.
  function requestPrices(): void {
    if (request) return;
    hasFailed = false;
    // A failed request and an unusable price list both end as null, so the last step runs in
    // either case and clears the request.
    const own = api
      .getAiGenerationPricing()
      .then(validateGenerationPricing)
      .then(
        (answer) => ({ answer }),
        () => ({ answer: null }),
      )
      .then(({ answer }) => {
        // The account has changed meanwhile.
        if (request !== own) return;
        request = null;
        prices = answer;
        hasFailed = answer === null;
        draw();
      });
    request = own;
  }

  function draw(): void {
    if (popup.hidden) return;
    const isFree = hasFreeFailure();
    popup.classList.toggle('failed', isFree);
    popup.replaceChildren(...(isFree ? [NO_CHARGE] : content()));
    // Placed after filling, because the position depends on the size of the new content.
    place();
  }

  function content(): HTMLElement[] {
    const language = document.documentElement.lang || 'en';
    const texts = estimateTexts(language);
    const assets = shownAssets(context.state);
    const count = `${assets.length} ${assets.length === 1 ? texts.single : texts.plural}`;
    const heading = element('h3', {}, texts.heading, element('span', {}, count));
    const note = (text: string) => [heading, element('p', {}, text)];
    if (assets.length === 0) return note(texts.noSelection);
    // Prices from before are still used while a new request runs; "loading" appears just when
    // there are none.
    if (!prices) return note(hasFailed ? texts.pricingUnavailable : texts.loading);
    const estimate = calculateCreditEstimate(assets, readSettings(), prices);
    return [heading, ...charges(estimate, prices.getty_units, texts, language)];
  }

  function place(): void {
    if (popup.hidden) return;
    const button = source.getBoundingClientRect();
    const { width, height } = popup.getBoundingClientRect();
    // With a window 1000 wide, a popup 300 wide and a button at 900, left is 688. A popup wider
    // than the window starts at EDGE.
    const left = Math.max(EDGE, Math.min(button.left, window.innerWidth - width - EDGE));
    const below = button.bottom + GAP;
    const hasRoom = below + height <= window.innerHeight - EDGE;
    // Without room below, the popup goes above the button, but not higher than EDGE.
    const top = hasRoom ? below : Math.max(EDGE, button.top - height - GAP);
    Object.assign(popup.style, { left: `${left}px`, top: `${top}px` });
  }

  // The popup must be visible before draw(), which does nothing while it is hidden.
  function show(button: HTMLElement): void {
    source = button;
    popup.hidden = false;
    if (!hasFreeFailure()) requestPrices();
    draw();
  }

  const hide = () => {
    popup.hidden = true;
  };
  // Listens at the document, so buttons made later need no listeners of their own. closest() also
  // finds the button when the event comes from an element inside it.
  const at = (run: (button: HTMLElement) => void) => {
    return ({ target }: Event) => {
      const button = target instanceof Element ? target.closest<HTMLElement>(LATER_BUTTONS) : null;
      if (button) run(button);
    };
  };

  generate.addEventListener('pointerenter', () => show(generate));
  // A click and the end of a question bring the focus back, too: the pointer tells then whether the user is here.
  generate.addEventListener('focus', () => void (generate.matches(':focus-visible') && show(generate)));
  for (const type of ['pointerleave', 'blur']) generate.addEventListener(type, hide);
  for (const type of ['pointerover', 'focusin']) document.addEventListener(type, at(show));
  for (const type of ['pointerout', 'focusout', 'click']) document.addEventListener(type, at(hide));
  generate.addEventListener('ferlane:generation-error-changed', draw);
  window.addEventListener('ferlane:inspector-layout-changing', hide);
  window.addEventListener('ferlane:inspector-layout-changed', draw);
  window.addEventListener('resize', place);
  // The former action must run first: it renders the inspector, and the popup then follows what is
  // shown now.
  actions.extend('renderInspector', (previous) => () => {
    previous();
    draw();
  });
  api.onAccountChanged(() => {
    // Dropping the request makes its late answer fail the comparison in requestPrices(), so prices
    // of the former account are not shown, and lets a new request start.
    request = null;
    prices = null;
    hasFailed = false;
    if (popup.hidden) return;
    requestPrices();
    draw();
  });
}

function charges(estimate: CreditEstimate, gettyUnits: number, texts: EstimateTexts, language: string): HTMLElement[] {
  const { groups, gettyCount, total, excluded, count } = estimate;
  // 1500 units are shown as 1.5 credits in English; three decimals are enough for a single unit.
  const amount = (units: number) => {
    const credits = units / 1000;
    const number = new Intl.NumberFormat(language, { maximumFractionDigits: 3 }).format(credits);
    return `${number} ${credits === 1 ? texts.credit : texts.credits}`;
  };
  const row = (label: string, text: string, className = '') =>
    element('div', { className }, element('dt', {}, label), element('dd', {}, text));
  // The number is left out when just one readable asset is shown.
  const times = (number: number, name: string) => (count > 1 ? `${number} × ${name}` : name);
  const nameOf = (key: string) => {
    // "video:6" gives "6", while "image" has no second part and so gets the plain name.
    const [, stills] = key.split(':');
    return stills ? `${texts.video} · ${stills} ${texts.stills}` : texts.image;
  };
  const rows = groups.map((group) => row(times(group.count, nameOf(group.key)), amount(group.count * group.price)));
  if (gettyCount > 0) rows.push(row(times(gettyCount, texts.getty), `+${amount(gettyCount * gettyUnits)}`));
  const list = element('dl', {}, ...rows, row(texts.total, amount(total), 'credit-estimate-total'));
  return excluded === 0 ? [list] : [list, element('p', { className: 'caption' }, `${excluded} ${texts.unavailable}`)];
}
