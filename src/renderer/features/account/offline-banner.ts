import type { AccountStatus } from '../../../shared/records/account.ts';
import { translateAccountText } from '../../../shared/translation/account-texts.ts';
import { OFFLINE_DETAIL } from '../../../shared/translation/login-strings.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, setText } from '../../runtime/elements.ts';
import { whenLanguageChanges } from '../../runtime/page-language.ts';

/** Tells a signed-in user that the server is out of reach; nothing can be generated until it is back. */
export function initialize({ api }: WorkspaceContext): void {
  const title = element('strong');
  const detail = element('span');
  const banner = element('div', { id: 'offline-banner', role: 'status', hidden: true }, title, detail);
  document.body.prepend(banner);
  let shown: AccountStatus | null = null;

  const isOffline = () => shown?.authenticated === true && shown.offline === true;

  function render(status: AccountStatus | null): void {
    shown = status;
    const language = document.documentElement.lang || 'en';
    banner.hidden = !isOffline();
    document.body.classList.toggle('is-offline', isOffline());
    setText(title, translateAccountText(ui('You are offline.'), language));
    setText(detail, ` ${translateAccountText(OFFLINE_DETAIL, language)}`);
  }

  window.addEventListener(
    'click',
    (event) => {
      if (!isOffline() || !(event.target instanceof Element) || !event.target.closest('.generate-metadata-button'))
        return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
  api.onAccountChanged(render);
  api.getAccountStatus().then(render, () => {});
  whenLanguageChanges(() => render(shown));
}
