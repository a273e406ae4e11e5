import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { sameValue } from '../../../../shared/rules/field-values.ts';
import { textOf } from '../../../../shared/rules/text.ts';
import { isVectorIllustrationAsset } from '../../../runtime/asset-facts.ts';
import { type AssetKey, assetKey } from '../../../runtime/keys.ts';
import type { MetadataPatch } from '../types.ts';
import { editorialTitle } from './editorial-prefix.ts';
import { controlById, controlValue, type FormControl, isBeingTyped, keepSelected, setValue } from './form-controls.ts';
import { FORM_FIELDS, type FormField, type Shown } from './form-fields.ts';

/** The asset that the form was filled for. With several selected, its values are not the user's. */
interface Owner {
  key: AssetKey;
  asset: AssetRecord;
  isAlone: boolean;
  hadDetails: boolean;
}

/** What the last filling put into a control, and what the record held. */
interface Filled {
  shown: Shown;
  stored: Shown;
}

interface MetadataForm {
  /**
   * Shows the asset. A control that is being edited for this very asset keeps what the user entered; so
   * does one that is being edited for several.
   */
  fill(asset: AssetRecord, isAlone: boolean, refreshOptions: () => void): void;
  /** Shows these fields of the asset, whatever the controls hold. */
  overwrite(asset: AssetRecord, fields: readonly string[]): void;
  /** Whom the form belongs to, and what was changed in it since it was last filled or taken. */
  take(): { key: AssetKey; asset: AssetRecord; patch: MetadataPatch } | null;
  belongsTo(asset: AssetRecord): boolean;
  /** The asset's details had not been read when the form was filled. */
  lacksDetails(): boolean;
  /** The user is in the middle of changing a control. */
  isBeingEdited(): boolean;
  /** Brings the title's caption in line with editorial use and location. */
  syncEditorialTitle(asset: AssetRecord): void;
  move(targets: ReadonlyMap<AssetKey, AssetKey>): void;
}

export function createMetadataForm(): MetadataForm {
  const filled = new Map<string, Filled>();
  let owner: Owner | null = null;
  /** The caption that the title control carries now, and the one in the record. */
  let prefix = { shown: '', stored: '' };

  function entered({ id, keepsTyping }: FormField, stored: Shown): Shown | null {
    const control = controlById(id);
    const last = filled.get(id);
    if (!control || !last || controlValue(control) === last.shown) return null;
    const isUntouched = sameValue(last.stored, stored) || !owner?.hadDetails;
    return isUntouched || (keepsTyping && isBeingTyped(control)) ? controlValue(control) : null;
  }

  function put(control: FormControl, { id }: FormField, stored: Shown): void {
    setValue(control, stored);
    filled.set(id, { shown: controlValue(control), stored });
  }

  /** The options of a list may have been built anew under the user's choice. */
  function keep(control: FormControl, { id }: FormField, edit: Shown, stored: Shown): void {
    setValue(control, edit);
    if (!sameValue(filled.get(id)?.stored, stored)) filled.set(id, { shown: stored, stored });
  }

  function takePrefix(asset: AssetRecord): void {
    const stored = textOf(asset.metadata?.editorialPrefix);
    prefix = { shown: stored, stored };
  }

  return {
    fill(asset, isAlone, refreshOptions) {
      const key = assetKey(asset);
      const isSame = owner?.key === key && owner.isAlone && isAlone;
      const isForMany = owner?.isAlone === false && !isAlone;
      if (!isSame && !isForMany) clearEditMarks();
      const edits = isSame ? FORM_FIELDS.map((field) => entered(field, field.shown(asset))) : [];
      refreshOptions();
      FORM_FIELDS.forEach((field, place) => {
        const control = controlById(field.id);
        const edit = edits[place] ?? null;
        if (field.name === 'title' && edit === null) takePrefix(asset);
        if (!control || (isForMany && isBeingTyped(control))) return;
        if (edit !== null) keep(control, field, edit, field.shown(asset));
        else if (isSame) keepSelected(control, () => put(control, field, field.shown(asset)));
        else put(control, field, field.shown(asset));
      });
      const illustration = controlById('illustration-input');
      if (illustration) illustration.disabled = isVectorIllustrationAsset(asset);
      owner = { key, asset, isAlone, hadDetails: asset.detailsLoaded !== false };
    },

    overwrite(asset, fields) {
      if (fields.includes('title')) takePrefix(asset);
      for (const field of FORM_FIELDS) {
        const control = fields.includes(field.name) ? controlById(field.id) : null;
        if (control) put(control, field, field.shown(asset));
      }
    },

    take() {
      if (!owner?.isAlone) return null;
      const patch: Record<string, unknown> = {};
      for (const field of FORM_FIELDS) {
        const control = controlById(field.id);
        const last = filled.get(field.id);
        if (!control || !last || controlValue(control) === last.shown) continue;
        delete control.dataset.navDirty;
        last.shown = controlValue(control);
        last.stored = last.shown;
        patch[field.name] = field.stored(last.shown);
      }
      if (prefix.shown !== prefix.stored) patch.editorialPrefix = prefix.stored = prefix.shown;
      return Object.keys(patch).length > 0 ? { key: owner.key, asset: owner.asset, patch } : null;
    },

    belongsTo: (asset) => owner?.key === assetKey(asset),

    lacksDetails: () => owner?.hadDetails === false,

    isBeingEdited() {
      const field = FORM_FIELDS.find(({ id }) => id === document.activeElement?.id);
      const control = field && controlById(field.id);
      return Boolean(control && controlValue(control) !== filled.get(control.id)?.shown);
    },

    syncEditorialTitle(asset) {
      const title = controlById('title-input');
      // The capture date may still be on its way, and the title itself too.
      if (!title || asset.detailsLoaded === false) return;
      const synced = editorialTitle(asset, {
        title: textOf(controlValue(title)),
        recorded: prefix.shown,
        editorial: isChecked('editorial-input'),
        location: controlById('location-input')?.value,
      });
      setValue(title, synced.title);
      prefix.shown = synced.editorialPrefix;
    },

    move(targets) {
      if (owner) owner.key = targets.get(owner.key) ?? owner.key;
    },
  };
}

function isChecked(id: string): boolean {
  const control = controlById(id);
  return control !== null && controlValue(control) === true;
}

/** The marks belong to the asset that was edited. */
function clearEditMarks(): void {
  for (const control of document.querySelectorAll<HTMLElement>('#metadata-panel [data-nav-dirty]')) {
    delete control.dataset.navDirty;
  }
}
