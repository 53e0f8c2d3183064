/*
 * Describes to the element editor how one interval is created, summed up in a line and edited
 * field by field. The rows are plain data: a `when` test looks at the interval's present values to
 * decide whether its row applies, so the type and the message display chosen further up govern
 * many of the rows below them. `developer` is passed on as a function under the two headings and
 * isn't called here.
 */
import { newId } from '#domain/documents';
import { type SequenceInterval, newInterval } from '#domain/sequences';
import { type ElementKind, choices, unused } from '../../kit/field-rows';

const isTimer = ({ type }: SequenceInterval) => type === 'timer';
/**
 * Takes the display first and gives back the test, so that a row can write `when: shows('toast')`.
 * The alert and toast rows for `toastMessage` share one key, and since an interval has a single
 * display, their tests never both hold.
 */
const shows = (display: SequenceInterval['displayMessage']) => (interval: SequenceInterval) => interval.displayMessage === display;

/** One step of a sequence. Only developers read what its lines are about. */
export const intervalKind = (developer: () => boolean): ElementKind<SequenceInterval> => ({
  name: 'Interval',
  // A function, so each new interval gets an id of its own; one ready-made object would be shared
  // by all of them.
  fresh: () => newInterval(newId()),
  note: (interval) => {
    const { type, length, onStartRoute } = interval;
    // A timer of 30 seconds with the link /rest reads "timer -- 30, page: /rest", and one without
    // a length shows 0. A triggered interval without a link is just "triggered", even if a length
    // is still stored from before.
    return `${type}${isTimer(interval) ? ` -- ${length ?? 0}` : ''}${onStartRoute ? `, page: ${onStartRoute}` : ''}`;
  },
  rows: [
    { label: 'Name', key: 'name', control: 'text' },
    { label: 'Type', key: 'type', control: 'choice', choices: ['timer', 'triggered'].map((value) => ({ value, label: value })) },
    { label: 'Time (s)', key: 'length', control: 'number', placeholder: 'seconds', when: isTimer },
    { label: 'Description', key: 'onStartMessage', control: 'textarea' },
    { label: 'Link', key: 'onStartRoute', control: 'link' },

    { label: 'Instructions', control: 'heading', read: developer },
    {
      label: 'Trigger CTA',
      key: 'triggerMessage',
      control: 'text',
      placeholder: 'Next',
      // The opposite of the timer rows: such an interval ends by a press and not by time, so it
      // needs the words for its button.
      when: (interval) => !isTimer(interval),
    },
    { label: 'Show progress bar', key: 'showTimerbarOnStart', ...unused, control: 'toggle', when: isTimer },
    { label: 'Hide time', key: 'hideTime', control: 'toggle', when: isTimer },
    {
      label: 'Message display',
      key: 'displayMessage',
      control: 'choice',
      choices: [{ value: null, label: 'None' }, ...choices(['Toast', 'Alert'])],
    },
    { label: 'Alert title', key: 'alertTitle', control: 'textarea', placeholder: 'message', when: shows('alert') },
    { label: 'Alert message', key: 'toastMessage', control: 'textarea', placeholder: 'message', when: shows('alert') },
    { label: 'Toast message', key: 'toastMessage', control: 'textarea', placeholder: 'message', when: shows('toast') },
    {
      label: 'Toast color',
      key: 'toastColor',
      control: 'choice',
      choices: choices(['Dark', 'Light', 'Medium', 'Primary']),
      when: shows('toast'),
    },
    {
      label: 'Toast position',
      key: 'toastPosition',
      control: 'choice',
      choices: choices(['Bottom', 'Middle', 'Top']),
      when: shows('toast'),
    },
    { label: 'Toast duration (ms)', key: 'toastDuration', control: 'number', placeholder: '0', when: shows('toast') },
    { label: 'Display toast close', key: 'forceClose', control: 'toggle', when: shows('toast') },
    {
      label: 'Limit message shows',
      key: 'displayMessageOnlyXTimes',
      control: 'number',
      placeholder: 'always show',
      // Holds for any display that is set, toast or alert alike, and not for null, which stands
      // for "None".
      when: ({ displayMessage }) => !!displayMessage,
    },

    { label: 'Sound & vibration', control: 'heading', read: developer },
    { label: 'Start vibration', key: 'vibration', control: 'toggle' },
    { label: 'Start sound', key: 'sound', control: 'sound' },
    { label: 'Countdown to end', key: 'countdownToEnd', control: 'number', placeholder: '0', when: isTimer },
    { label: 'Countdown vibration', key: 'countdownVibration', control: 'toggle', when: isTimer },
    { label: 'Countdown sound', key: 'countdownSound', control: 'sound', when: isTimer },
  ],
});
