import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { trimmedText } from '../../../../shared/rules/text.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { copyableField } from '../form/copyable-field.ts';
import type { MetadataPatch } from '../types.ts';
import { startAssetDefaults } from './asset-defaults.ts';

const LONGEST = 300;

type Attribution = Readonly<Record<'copyright' | 'creator', string>>;

/** Adds the fields for who made the asset. Images without copyright or creator get the user's own. */
export function initialize(context: WorkspaceContext): void {
  document.getElementById('price-video-fields')?.after(attributionRow());
  const apply = startAssetDefaults(
    context,
    {
      preference: 'imageAttribution',
      inputs: {
        copyright: { label: ui('Copyright'), input: textInput(ui('e.g. © Your name')) },
        creator: { label: ui('Created by'), input: textInput(ui('Photographer or creator name')) },
      },
      normalize: trimmedText,
      missingIn: missingAttribution,
      texts: {
        title: ui('Copyright and creator'),
        explanation: ui(
          'Add these details to images with empty creator or copyright metadata. Existing values are kept.',
        ),
        button: ui('Save image details'),
        saved: ui('Image details saved.'),
        failed: ui('Could not save image details.'),
        unreadable: 'Could not load image details:',
        unreadableChange: 'Could not read updated image details:',
      },
    },
    (panel, card) => {
      const prices = document.getElementById('standard-prices');
      if (prices) prices.after(card);
      else panel.prepend(card);
    },
  );
  if (apply) context.extensions.applyMetadataAttributionToAsset = apply;
}

export function missingAttribution({ isVideo, metadata = {} }: AssetRecord, own: Attribution): MetadataPatch | null {
  if (isVideo) return null;
  const names = (['copyright', 'creator'] as const).filter((name) => own[name] && !trimmedText(metadata[name]));
  return names.length > 0 ? Object.fromEntries(names.map((name) => [name, own[name]])) : null;
}

function textInput(placeholder: string): HTMLInputElement {
  return element('input', { autocomplete: 'off', maxLength: LONGEST, placeholder });
}

function attributionRow(): HTMLElement {
  return element(
    'div',
    { className: 'field-row attribution-fields' },
    copyableField(
      { label: ui('Copyright'), field: 'copyright', copyTitle: ui('Copy Copyright') },
      element('input', { id: 'copyright-input', autocomplete: 'off' }),
    ),
    copyableField(
      { label: ui('Created by'), field: 'creator', copyTitle: ui('Copy Created by') },
      element('input', { id: 'creator-input', autocomplete: 'off' }),
    ),
  );
}
