import { Component, signal } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { provideRouter, withHashLocation } from '@angular/router';
import { IonApp, IonButton, IonContent, IonHeader, IonIcon, IonInput, IonTitle, IonToolbar, provideIonicAngular } from '@ionic/angular';
import { form, FormField } from '@angular/forms/signals';
import { hello } from '#domain/hello';

@Component({
  selector: 'app-root',
  imports: [IonApp, IonButton, IonContent, IonHeader, IonTitle, IonToolbar, IonInput, IonIcon, FormField],
  template: `<ion-app><ion-header><ion-toolbar><ion-title>{{ title() }}</ion-title></ion-toolbar></ion-header>
    <ion-content><ion-input label="Name" [formField]="f.name" />{{ m().name }} <ion-icon name="cart" /><ion-button (click)="title.set('clicked')">x</ion-button></ion-content></ion-app>`,
})
class Root {
  title = signal(hello('you'));
  m = signal({ name: 'a' });
  f = form(this.m);
}
bootstrapApplication(Root, { providers: [provideIonicAngular({ useSetInputAPI: true }), provideRouter([], withHashLocation())] }).catch((e: unknown) => console.error(e));
