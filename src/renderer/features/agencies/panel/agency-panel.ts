import type { AssetRecord, DeliveryStatus } from '../../../../shared/records/asset.ts';
import { isExclusive, selectionMessage } from '../../../../shared/rules/exclusive-agencies.ts';
import { isMetadataReady } from '../../../../shared/rules/metadata-readiness.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { type AssetKey, assetKey } from '../../../runtime/keys.ts';
import { placeChildren, removeAfter } from '../../../runtime/place-children.ts';
import { activeAsset, selectedAssets } from '../../../state/selected-assets.ts';
import { mixedPill } from '../../inspector/selection/mixed-marks.ts';
import type { AgencyPanel, DeliveryRules } from '../delivery-rules-types.ts';
import { type AgencyRow, createAgencyRow, type RowFacts } from './agency-row.ts';
import { createMissingBox, reasonLines } from './missing-metadata.ts';
import { createStatusChoice } from './status-choice.ts';
import {
  changeUploadTargets,
  choiceAt,
  readUploadTargets,
  UPLOAD_TARGETS_STORAGE_KEY,
  withChoice,
} from './upload-targets.ts';

const NEVER_CHOSEN: ReadonlySet<DeliveryStatus> = new Set(['Not eligible', 'Exclusive lock']);

/** The inspector's list of agencies: where each asset is to go, and how far it is there. */
export function createAgencyPanel(
  context: WorkspaceContext,
  rules: DeliveryRules,
  agencyNames: readonly string[],
): AgencyPanel {
  const { actions, bindings, state } = context;
  const { delivery } = state;
  const rows = new Map<string, AgencyRow>();
  const changeStatus = createStatusChoice(context, rules);
  const missing = createMissingBox(rules);
  delivery.uploadTargets = readUploadTargets();
  window.addEventListener('storage', ({ key }) => {
    if (key !== UPLOAD_TARGETS_STORAGE_KEY) return;
    delivery.uploadTargets = readUploadTargets();
    actions.renderAgencies();
  });

  const includedAgencies = (asset: AssetRecord) =>
    agencyNames.filter((agency) => rules.isAgencyIncluded(agency, asset));

  function targetsOf(asset: AssetRecord, included: readonly string[]): Set<string> {
    const chosen = delivery.uploadTargets[assetKey(asset)];
    const choices = new Map(included.map((agency) => [agency, choiceAt(chosen, agency)]));
    const exclusive = rules.exclusiveAgencyNames();
    const hasWords = isMetadataReady(asset);
    const ready = included.filter(
      (agency) =>
        choices.get(agency) === undefined &&
        rules.agencyDeliveryStatus(asset, agency) === 'To upload' &&
        // These take files without words: only the user knows whether that is meant.
        (hasWords || !(rules.isUncheckedCustomAgency(agency) || exclusive.includes(agency))),
    );
    const ticked = included.filter((agency) => choices.get(agency));
    const isAlone = ready.length + ticked.length === 1;
    return new Set([...ticked, ...ready.filter((agency) => isAlone || !exclusive.includes(agency))]);
  }

  function canUpload(asset: AssetRecord, agency: string): boolean {
    return (
      rules.isAgencyIncluded(agency, asset) &&
      rules.filenameRuleIssues(asset, agency).length === 0 &&
      !rules.agencyMediaEligibilityIssue(asset, agency) &&
      rules.agencyTechnicalIssues(asset, agency).length === 0 &&
      rules.exclusiveBlocker(asset, agency) === null
    );
  }

  function shownAssets(): AssetRecord[] {
    const asset = activeAsset(state);
    const selected = selectedAssets(state);
    return selected.length > 1 ? selected : asset ? [asset] : [];
  }

  function choicesAt(agency: string): DeliveryStatus[] {
    const choices = rules.agencyDeliveryStatuses.filter((status) => !NEVER_CHOSEN.has(status));
    return rules.isUncheckedCustomAgency(agency) ? choices.filter((status) => status !== 'Metadata') : choices;
  }

  function factsOfOne(asset: AssetRecord, agency: string, targets: ReadonlySet<string>): RowFacts {
    const filename = rules.filenameRuleIssues(asset, agency).length > 0;
    const media = rules.agencyMediaEligibilityIssue(asset, agency);
    const [technical = ''] = rules.agencyTechnicalIssues(asset, agency);
    const blocker = rules.exclusiveBlockerMessage(asset, agency);
    const failure = rules.uploadFailure(asset, agency);
    const isStatusLocked = filename || media !== '' || blocker !== '';
    const isTickLocked = isStatusLocked || technical !== '';
    return {
      index: agencyNames.indexOf(agency),
      status: rules.agencyDeliveryStatus(asset, agency),
      choices: choicesAt(agency),
      isTicked: !isTickLocked && targets.has(agency),
      isPartlyTicked: false,
      reason: filename
        ? ui('Filename does not meet this agency’s requirements.')
        : rules.statusReason(asset, agency) || media || technical,
      isTickLocked,
      isStatusLocked,
      hasFailed: failure !== '',
      failure,
    };
  }

  /** Null when none of the assets can go there. */
  function factsOfMany(
    assets: readonly AssetRecord[],
    agency: string,
    targets: ReadonlyMap<AssetRecord, ReadonlySet<string>>,
  ): RowFacts | null {
    const able = assets.filter((asset) => canUpload(asset, agency));
    if (able.length === 0) return null;
    const ticked = able.filter((asset) => targets.get(asset)?.has(agency)).length;
    const [first, ...others] = assets.map((asset) => rules.agencyDeliveryStatus(asset, agency));
    const failed = assets.filter((asset) => rules.uploadFailure(asset, agency)).length;
    const isAlike = others.every((status) => status === first) && [0, assets.length].includes(failed);
    return {
      index: agencyNames.indexOf(agency),
      status: (isAlike && first) || null,
      choices: choicesAt(agency),
      isTicked: ticked === able.length,
      isPartlyTicked: ticked > 0 && ticked < able.length,
      reason: '',
      isTickLocked: false,
      isStatusLocked: false,
      hasFailed: failed > 0,
      failure: '',
    };
  }

  function listedAgencies(assets: readonly AssetRecord[]): (readonly [agency: string, facts: RowFacts])[] {
    const [asset, ...others] = assets;
    if (!asset) return [];
    if (others.length === 0) {
      const included = includedAgencies(asset);
      const targets = targetsOf(asset, included);
      return included.map((agency) => [agency, factsOfOne(asset, agency, targets)] as const);
    }
    const targets = new Map(assets.map((each) => [each, targetsOf(each, includedAgencies(each))]));
    return agencyNames.flatMap((agency) => {
      const facts = factsOfMany(assets, agency, targets);
      return facts ? [[agency, facts] as const] : [];
    });
  }

  function rowFor(agency: string): AgencyRow {
    const known = rows.get(agency);
    if (known) return known;
    const row = createAgencyRow(agency, {
      onTick: (isTicked) => changeTargets(agency, isTicked),
      onStatus: (status) => void takeStatus(agency, status),
      onEnter: () => missing.show(agency, shownAssets()),
      onLeave: missing.hideSoon,
    });
    rows.set(agency, row);
    return row;
  }

  /** Of a selection the editor for many takes the change before it comes here. */
  async function takeStatus(agency: string, status: DeliveryStatus): Promise<void> {
    const asset = activeAsset(state);
    if (asset) await changeStatus(asset, agency, status);
    actions.renderAgencies();
    actions.renderGrid();
  }

  function changeTargets(agency: string, isTicked: boolean): void {
    const assets = shownAssets();
    const changes = new Map<AssetKey, string[]>();
    const messages = new Set<string>();
    for (const asset of assets.length > 1 ? assets.filter((each) => canUpload(each, agency)) : assets) {
      const key = assetKey(asset);
      let choices = withChoice(delivery.uploadTargets[key], agency, isTicked);
      const excluded = isTicked ? excludedBy(targetsOf(asset, includedAgencies(asset)), agency) : [];
      for (const { other, message } of excluded) {
        choices = withChoice(choices, other, false);
        messages.add(message);
      }
      changes.set(key, choices);
    }
    changeUploadTargets(delivery, changes);
    for (const message of messages) bindings.showMoveToast(message);
    actions.renderAgencies();
  }

  /** The ticked agencies that cannot have a file together with this one, and why. */
  function excludedBy(targets: ReadonlySet<string>, agency: string): { other: string; message: string }[] {
    const isAlone = (name: string) => isExclusive(name, delivery.agencyInclusion[name]?.exclusive);
    const excluded = [...targets].filter((other) => other !== agency && (isAlone(agency) || isAlone(other)));
    return excluded.map((other) => {
      const conflict = selectionMessage(isAlone(agency) ? [agency, other] : [other, agency]);
      return { other, message: `${conflict} ${other} was deselected.` };
    });
  }

  function showReadiness(assets: readonly AssetRecord[]): void {
    const badge = document.querySelector<HTMLElement>('.delivery-header .readiness-badge');
    if (!badge) return;
    const ready = assets.filter(isMetadataReady).length;
    const isMixed = ready > 0 && ready < assets.length;
    const isReady = ready === assets.length;
    badge.classList.toggle('ready', isReady);
    badge.role = 'img';
    badge.ariaLabel = isReady ? ui('Metadata ready') : ui('Metadata needs work');
    if (isMixed) {
      badge.removeAttribute('aria-label');
      badge.replaceChildren(mixedPill());
    } else if (isReady) badge.replaceChildren(element('b', {}, ui('Ready')), ui('metadata'));
    else badge.replaceChildren(element('b', {}, '—'), ui('not ready'));
  }

  return {
    getSelectedUploadTargets: targetsOf,
    isDeselected: (asset, agency) => choiceAt(delivery.uploadTargets[assetKey(asset)], agency) === false,
    assetCanUploadToAgency: canUpload,
    renderAgenciesBase() {
      const list = document.querySelector('#delivery-panel.active #agency-list');
      const assets = shownAssets();
      // Judging thousands of selected assets takes its time: not for a list that nobody sees.
      if (!list || assets.length === 0) return;
      const listed = listedAgencies(assets);
      const shown = listed.map(([agency, facts]) => {
        const row = rowFor(agency);
        row.show(facts);
        return row.element;
      });
      const content = shown.length > 0 ? shown : [emptyNote(context, agencyNames)];
      placeChildren(list, content);
      removeAfter(list, content.length);
      missing.hideSoon();
      const [asset, ...others] = assets;
      const agencies = listed.map(([agency]) => agency);
      const reasons = asset && others.length === 0 ? reasonLines(rules, asset, agencies) : [];
      document.getElementById('agency-reasons')?.replaceChildren(...reasons);
      showReadiness(assets);
    },
  };
}

function emptyNote({ api, bindings, state }: WorkspaceContext, agencyNames: readonly string[]): HTMLElement {
  if (agencyNames.some((agency) => state.delivery.agencyInclusion[agency]?.enabled)) {
    return element('div', { className: 'agency-note' }, ui('No agencies are enabled for this asset type.'));
  }
  const open = () => {
    if (bindings.inspectorPopout) api.requestAgencySettings();
    else document.querySelector<HTMLElement>('[data-page="agency-inclusion"]')?.click();
  };
  return element(
    'div',
    { className: 'agency-note' },
    element('p', {}, ui('Choose your agencies to track delivery.')),
    element('button', { type: 'button', className: 'button', onclick: open }, ui('Open Agency settings')),
  );
}
