type Command = (...command: unknown[]) => void;

/** The web analytics service of a business that has an id there. It keeps nothing on the device. */
export interface Tracker {
  pageView(address: string): void;
  event(category: string, action: string, label: string | null, value: number | null, parameters?: object): void;
}

export function startTracker(trackingId: string): Tracker {
  const page = window as unknown as { dataLayer?: unknown[] };
  const queue = (page.dataLayer ??= []);
  const command: Command = function () {
    // The service tells commands from other entries by this very kind of list
    // eslint-disable-next-line prefer-rest-params
    queue.push(arguments);
  };

  command('consent', 'default', {
    ad_storage: 'denied',
    ad_user_data: 'denied',
    ad_personalization: 'denied',
    analytics_storage: 'denied',
  });
  command('js', new Date());
  command('config', trackingId, { send_page_view: false, client_storage: 'none', anonymize_ip: true, allow_google_signals: false });

  const script = document.createElement('script');
  script.async = true;
  script.src = `https://www.googletagmanager.com/gtag/js?id=${encodeURIComponent(trackingId)}`;
  document.head.append(script);

  return {
    pageView(address) {
      const place = { page_location: `${location.origin}/#${address}`, page_path: address };
      command('set', place);
      command('event', 'page_view', place);
    },
    event(category, action, label, value, parameters) {
      command('event', action, { ...parameters, event_category: category, event_label: label ?? undefined, value: value ?? undefined });
    },
  };
}
