import { newId } from '#domain/documents';
import { type SequenceInterval, newInterval } from '#domain/sequences';
import { type ElementKind, choices, unused } from '../../kit/field-rows';

const isTimer = ({ type }: SequenceInterval) => type === 'timer';
const shows = (display: SequenceInterval['displayMessage']) => (interval: SequenceInterval) => interval.displayMessage === display;

/** One step of a sequence. Only developers read what its lines are about. */
export const intervalKind = (developer: () => boolean): ElementKind<SequenceInterval> => ({
  name: 'Interval',
  fresh: () => newInterval(newId()),
  note: (interval) => {
    const { type, length, onStartRoute } = interval;
    return `${type}${isTimer(interval) ? ` -- ${length ?? 0}` : ''}${onStartRoute ? `, page: ${onStartRoute}` : ''}`;
  },
  rows: [
    { label: 'Name', key: 'name', control: 'text', placeholder: '..' },
    { label: 'Type', key: 'type', control: 'choice', choices: ['timer', 'triggered'].map((value) => ({ value, label: value })) },
    { label: 'Time (s)', key: 'length', control: 'number', placeholder: 'seconds', when: isTimer },
    { label: 'Description', key: 'onStartMessage', control: 'textarea', placeholder: '...' },
    { label: 'Link', key: 'onStartRoute', control: 'link', placeholder: '...' },

    { label: 'Instructions', control: 'heading', read: developer },
    {
      label: 'Trigger Cta',
      key: 'triggerMessage',
      control: 'text',
      placeholder: 'Next',
      when: (interval) => !isTimer(interval),
    },
    { label: 'Show Progress Bar', key: 'showTimerbarOnStart', ...unused, control: 'toggle', when: isTimer },
    { label: 'Hide Time', key: 'hideTime', control: 'toggle', when: isTimer },
    {
      label: 'Message Display',
      key: 'displayMessage',
      control: 'choice',
      choices: [{ value: null, label: 'None' }, ...choices(['Toast', 'Alert'])],
    },
    { label: 'Alert Title', key: 'alertTitle', control: 'textarea', placeholder: 'message', when: shows('alert') },
    { label: 'Alert Message', key: 'toastMessage', control: 'textarea', placeholder: 'message', when: shows('alert') },
    { label: 'Toast Message', key: 'toastMessage', control: 'textarea', placeholder: 'message', when: shows('toast') },
    {
      label: 'Toast Color',
      key: 'toastColor',
      control: 'choice',
      choices: choices(['Dark', 'Light', 'Medium', 'Primary']),
      when: shows('toast'),
    },
    {
      label: 'Toast Position',
      key: 'toastPosition',
      control: 'choice',
      choices: choices(['Bottom', 'Middle', 'Top']),
      when: shows('toast'),
    },
    { label: 'Toast Duration (ms)', key: 'toastDuration', control: 'number', placeholder: '0', when: shows('toast') },
    { label: 'Display Toast Close', key: 'forceClose', control: 'toggle', when: shows('toast') },
    {
      label: 'Limit Message Shows',
      key: 'displayMessageOnlyXTimes',
      control: 'number',
      placeholder: 'always show',
      when: ({ displayMessage }) => !!displayMessage,
    },

    { label: 'Sound & Vibration', control: 'heading', read: developer },
    { label: 'Start Vibration', key: 'vibration', control: 'toggle' },
    { label: 'Start Sound', key: 'sound', control: 'sound' },
    { label: 'Countdown to End', key: 'countdownToEnd', control: 'number', placeholder: '0', when: isTimer },
    { label: 'Countdown Vibration', key: 'countdownVibration', control: 'toggle', when: isTimer },
    { label: 'Countdown Sound', key: 'countdownSound', control: 'sound', when: isTimer },
  ],
});
