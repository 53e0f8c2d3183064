/*
 * Declares the app-tabbar element; its class holds no state or logic.
 */
import { Component } from '@angular/core';

@Component({ selector: 'app-tabbar', template: `` })
export class TabbarComponent {}
