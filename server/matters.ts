import type { Write } from '#domain/documents';
import { type Matter, mattersPath } from '#domain/matters';
import { type Business, CallError, type Caller } from './business.ts';
import { find } from './documents/find.ts';

export type Raised = Pick<Matter, 'about' | 'heading' | 'line'> & Partial<Pick<Matter, 'route' | 'answers'>>;

type Answered = (answer: string, about: string, caller: Caller) => void | Promise<void>;

export interface Matters {
  /**
   * A kind of thing that only staff can mend or decide, as "refund". `answered` runs when somebody has pressed one of its answers; what it
   * throws they read.
   */
  kind(name: string, answered?: Answered): MatterKind;
}

export interface MatterKind {
  /** For the transaction in which it comes to light. What stands there already keeps its day. */
  raised(matter: Raised): Write;
  settled(about: string): Write;
  stands(about: string): boolean;
  raise(matter: Raised): Promise<void>;
  settle(about: string): Promise<void>;
}

/** What stands on the dashboard of staff until it is settled. */
export function createMatters({ clock, documents, functions }: Pick<Business, 'clock' | 'documents' | 'functions'>): Matters {
  const kinds = new Map<string, Answered>();

  functions.add({
    path: 'matters/answer',
    who: 'staff',
    async run({ caller, body: { id, answer } }) {
      const known = find(documents, mattersPath, id) as Matter | null;
      if (!known) throw new CallError(409, 'Somebody else has settled this meanwhile.');
      if (!known.answers.some((one) => one.id === answer)) throw new CallError(400, 'There is no such answer.');
      await kinds.get(known.kind)!(String(answer), known.about, caller!);
    },
  });

  return {
    kind(name, answered) {
      if (answered) kinds.set(name, answered);
      const pathOf = (about: string) => `${mattersPath}/${name}-${about.replaceAll('/', '-')}`;
      const kind: MatterKind = {
        raised({ about, heading, line, route = null, answers = [] }) {
          const path = pathOf(about);
          const since = documents.read(path)?.['since'] ?? clock.now();
          return { type: 'set', path, data: { kind: name, about, heading, line, since, route, answers } };
        },
        settled: (about) => ({ type: 'delete', path: pathOf(about) }),
        stands: (about) => !!documents.read(pathOf(about)),
        async raise(matter) {
          const write = kind.raised(matter);
          if (!documents.read(write.path)) console.error(`${matter.heading}. ${matter.line}`);
          await documents.write([write]);
        },
        async settle(about) {
          if (kind.stands(about)) await documents.write([kind.settled(about)]);
        },
      };
      return kind;
    },
  };
}
