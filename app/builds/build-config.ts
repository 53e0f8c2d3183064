import type { CodeLanguage } from '../kit/code-field.component';

/** `buildConfigs/{id}`: what belongs to the build of this business's app, and not to its content. */
export interface BuildConfigRecord {
  id: string | null;
  name: string | null;
  /** One of `buildTypes`. */
  type: string | null;
  index: number;
  content: string;
  /** Of a function: its file, and the name under which it is deployed. */
  functionFileName: string;
  functionDeploymentExport: string;
  /** For whoever builds. */
  lastDeployed: Date | null;
  lastChanged: Date;
}

export const newBuildConfig = (): BuildConfigRecord => ({
  id: null,
  name: null,
  type: null,
  index: 0,
  content: '',
  functionFileName: '',
  functionDeploymentExport: '',
  lastDeployed: null,
  lastChanged: new Date(),
});

export const buildTypes: readonly { value: string; label: string; language: CodeLanguage }[] = [
  { value: 'index', label: 'Firestore indexes', language: 'json' },
  { value: 'rule', label: 'Firestore rules', language: 'text' },
  { value: 'function', label: 'Firebase functions', language: 'typescript' },
  { value: 'style', label: 'Global styles', language: 'css' },
  { value: 'frontend-script', label: 'Frontend scripts', language: 'shell' },
  { value: 'backend-script', label: 'Backend scripts', language: 'shell' },
  { value: 'ionic-module-config', label: 'IonicModule config options', language: 'json' },
];
