import type { RequestRules } from './browser/requests';
import type { BrowsingSession, NetworkFacility } from './types';

const noWayOut = () => {
  throw new Error('This platform has no way to a network.');
};

export const network: NetworkFacility = {
  request: noWayOut,
  fetch: noWayOut,
  resolveHost: noWayOut,
  WebSocket: class {
    constructor() {
      noWayOut();
    }
  },
  isOnline: noWayOut,
};

/** `onRequest` and `onResponse` change `rules`, which apply to every request of every page. */
export function createSession(rules: RequestRules): BrowsingSession {
  return {
    fetch: noWayOut,
    preconnect: noWayOut,
    resolveHost: noWayOut,
    downloadURL: noWayOut,
    reloadProxy: noWayOut,
    setProxy: async () => {},
    setSpellChecker: () => {},
    setSpellCheckerDictionaryAddress: () => {},
    onDownload: () => {},
    onPermissionRequest: () => {},
    onPermissionCheck: () => {},
    onRequest(allows) {
      rules.allows = allows;
    },
    onResponse(headers) {
      rules.headers = headers;
    },
  };
}
